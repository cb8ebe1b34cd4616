// Its classes run in an application server, as components of the package Sales: components.sh starts it.

global type shop from Application
end type
