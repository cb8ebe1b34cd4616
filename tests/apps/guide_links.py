#!/usr/bin/env python3
"""guide_links.py SOURCES: all links of the guides lead somewhere, and docs/README.md leads to each guide."""
import pathlib
import re
import sys

root = pathlib.Path(sys.argv[1]).resolve()
pages = [root / 'README.md', root / 'ARCHITECTURE.md', *root.glob('docs/*.md'), *root.glob('samples/*/README.md')]
texts = {page: re.sub(r'^ *```.*?^ *```$', '', page.read_text(encoding='utf-8'), flags=re.M | re.S) for page in pages}


def places(text):
    return {re.sub(r'[^\w\- ]', '', heading.lower()).replace(' ', '-') for heading in re.findall(r'^#+ (.*)$', text, re.M)}


broken, reached = [], set()
for page, text in texts.items():
    for link in re.findall(r'\]\((?!https?:)(.*?)\)', text):
        name, _, place = link.partition('#')
        target = (page.parent / name).resolve() if name else page
        if page.name == 'README.md':
            reached.add(target)
        if not target.exists() or place and place not in places(texts.get(target, '')):
            broken.append(f'{page.relative_to(root)}: {link}')
lost = [f'nothing leads to {page.relative_to(root)}' for page in root.glob('docs/*.md') if page not in reached]
sys.exit('\n'.join(broken + lost) or None)
