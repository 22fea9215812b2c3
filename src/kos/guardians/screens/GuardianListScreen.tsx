/*
 * Lists an occupant's guardians as cards, with a button that leads to the form for adding one. A
 * single load supplies the title, the guardians, the reasons for revoking and whether this user
 * may work on them; the cards get the reasons passed down and do not load them.
 */
import PersonAddOutlined from '@mui/icons-material/PersonAddOutlined'
import { Stack, Typography } from '@mui/material'
import { useParams } from 'react-router'
import { gateTexts } from '../../../catalog/gate-texts'
import { AddButton } from '../../../ui/AddButton'
import { useCore } from '../../../ui/core'
import { EmptyMessage, Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import { GuardianCard } from './GuardianCard'

export function Component() {
  const { occupantId = '' } = useParams()
  // While this loads, data is undefined, so canWork counts as false and the add button stays
  // hidden until the permission is known.
  const list = useCore((core) => core.guardians.list, occupantId)
  return (
    <Page
      title={list.data?.title ?? gateTexts.waliTitle}
      width={720}
      floating={
        list.data?.canWork && (
          <AddButton
            label={gateTexts.waliAdd}
            icon={PersonAddOutlined}
            to={`/wali/${occupantId}/baru`}
            testId="wali-add"
          />
        )
      }
    >
      <Loaded from={list}>
        {({ canWork, guardians, revokeReasons }) => (
          <Stack spacing={1.5} data-testid="wali-screen">
            {!canWork && <Typography color="textSecondary">{gateTexts.waliNoSatpam}</Typography>}
            {guardians.length === 0 && <EmptyMessage>{gateTexts.waliEmpty}</EmptyMessage>}
            {guardians.map((guardian) => (
              <GuardianCard
                key={guardian.id}
                guardian={guardian}
                occupantId={occupantId}
                revokeReasons={revokeReasons}
              />
            ))}
          </Stack>
        )}
      </Loaded>
    </Page>
  )
}
