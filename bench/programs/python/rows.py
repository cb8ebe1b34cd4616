# A hundred thousand rows are entered, sorted, filtered and looked through.
orders = []
for i in range(1, 100001):
    orders.append({'id': i, 'customer': 'customer ' + str(i * 7919 % 50000), 'total': i * 31 % 1000})
orders.sort(key=lambda order: (order['customer'], -order['id']))
for order in orders[:5]:
    print(order['id'], order['customer'])
orders = [order for order in orders if order['total'] > 500 and order['id'] < 90000]
total = 0
for order in orders:
    total += order['total']
print(len(orders), total)
print(next(row for row, order in enumerate(orders, 1) if order['customer'] == 'customer 22710'))
