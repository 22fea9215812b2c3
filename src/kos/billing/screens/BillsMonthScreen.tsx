/*
 * Puts the bills of a month on a page of their own, with the button for receiving money in the
 * bottom bar. It reads the same list for the same month as BillsMonth, just to learn whether that
 * button may show.
 */
import { Button } from '@mui/material'
import { Link } from 'react-router'
import { useCore } from '../../../ui/core'
import { BottomBar, Page } from '../../../ui/Page'
import { BillsMonth, useChosenMonth } from './BillsMonth'

export function Component() {
  // There is no data until the list has loaded, so the bar is absent until then.
  const { data } = useCore((core) => core.bills.list, useChosenMonth())
  return (
    <Page title="Tagihan bulan ini" width={720}>
      <BillsMonth hasBar />
      {data?.canReceive && (
        <BottomBar>
          <Button
            component={Link}
            to="/terima-bayar"
            variant="contained"
            fullWidth
            data-testid="bills-receive"
          >
            Terima pembayaran
          </Button>
        </BottomBar>
      )}
    </Page>
  )
}
