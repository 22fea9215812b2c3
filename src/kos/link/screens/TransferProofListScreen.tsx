/*
 * Lists the transfer proofs that still wait for a decision and links each to its own page, where
 * it is accepted or refused. Nothing is decided here: titles and details arrive as finished text
 * from the core.
 */
import CheckCircleOutlined from '@mui/icons-material/CheckCircleOutlined'
import ReceiptLongOutlined from '@mui/icons-material/ReceiptLongOutlined'
import { Card, List } from '@mui/material'
import { useCore } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { EmptyMessage, Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'

export function Component() {
  const proofs = useCore((core) => core.links.proofs)
  // Rows keep the order in which the core returns them. The proof's id serves as the key and as
  // the last part of the path, where the detail page reads it.
  return (
    <Page title="Cek bukti transfer" width={720}>
      <Loaded from={proofs}>
        {(list) =>
          list.length === 0 ? (
            <EmptyMessage icon={CheckCircleOutlined}>
              <strong>Tidak ada bukti yang menunggu</strong>
              <br />
              Bukti transfer dari tautan penghuni muncul di sini.
            </EmptyMessage>
          ) : (
            <Card>
              <List disablePadding>
                {list.map(({ id, title, details }) => (
                  <ListRow
                    key={id}
                    icon={ReceiptLongOutlined}
                    title={title}
                    details={details}
                    to={`/bukti-transfer/${id}`}
                    testId={`proof-${id}`}
                  />
                ))}
              </List>
            </Card>
          )
        }
      </Loaded>
    </Page>
  )
}
