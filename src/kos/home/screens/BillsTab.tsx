/*
 * Puts the month's bills inside the home, with no props.
 */
import { BillsMonth } from '../../billing/screens/BillsMonth'

export const Component = () => <BillsMonth />
