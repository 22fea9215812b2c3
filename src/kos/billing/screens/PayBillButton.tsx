import { Button, type ButtonProps } from '@mui/material'
import { Link } from 'react-router'

interface PayBillButtonProps {
  /** null: nothing is owed, or not for this person to take. */
  billId: string | null
  variant?: ButtonProps['variant']
  testId: string
}

export const PayBillButton = ({ billId, variant, testId }: PayBillButtonProps) =>
  billId && (
    <Button component={Link} to={`/tagihan/${billId}/bayar`} variant={variant} data-testid={testId}>
      Terima bayar
    </Button>
  )
