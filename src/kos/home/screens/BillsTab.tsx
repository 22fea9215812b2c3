export { BillsMonth as Component } from '../../billing/screens/BillsMonth'
