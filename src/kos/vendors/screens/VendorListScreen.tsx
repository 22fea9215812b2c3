/*
 * Lists the active vendors by name and phone and opens VendorDialog over the list to add or change
 * one. The add button and the rows both set one piece of state, and closing the dialog clears it.
 */
import HandymanOutlined from '@mui/icons-material/HandymanOutlined'
import { Card, List } from '@mui/material'
import { useState } from 'react'
import { AddButton } from '../../../ui/AddButton'
import { useCore } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { EmptyMessage, Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import type { Vendor } from '../vendors'
import { VendorDialog } from './VendorDialog'

/**
 * The route loads this module lazily, and React Router looks for the export under the name
 * Component, so it cannot be renamed.
 */
export function Component() {
  const vendors = useCore((core) => core.vendors.list)
  // Undefined means no dialog, 'new' an empty form, and a vendor the form with their values. The
  // dialog exists only while this is set, so it starts afresh after each closing.
  const [edited, setEdited] = useState<Vendor | 'new'>()
  return (
    <Page
      title="Teknisi tanpa aplikasi"
      width={720}
      floating={<AddButton label="Teknisi" to={() => setEdited('new')} testId="vendor-add" />}
    >
      <Loaded from={vendors}>
        {(list) =>
          list.length === 0 ? (
            <EmptyMessage icon={HandymanOutlined}>
              <strong>Belum ada teknisi</strong>
              <br />
              Tambah tukang AC, listrik, atau ledeng langganan supaya tugas bisa dikirim lewat WA.
            </EmptyMessage>
          ) : (
            <Card>
              <List disablePadding>
                {list.map((vendor) => (
                  <ListRow
                    key={vendor.id}
                    icon={HandymanOutlined}
                    title={vendor.name}
                    details={vendor.phone ?? '-'}
                    onClick={() => setEdited(vendor)}
                    testId={`vendor-${vendor.id}`}
                  />
                ))}
              </List>
            </Card>
          )
        }
      </Loaded>
      {edited && (
        <VendorDialog
          vendor={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
        />
      )}
    </Page>
  )
}
