/*
 * Shows the staff with a summary of the roles below, and opens people for editing. On a wide
 * window the editor appears beside the list and is steered by the state openId; otherwise a tap
 * navigates to the edit page, and that state isn't used. The buttons for adding somebody wait for
 * the list to load, and the link to the activity log also needs maySeeActivity.
 */
import PersonAddAlt1 from '@mui/icons-material/PersonAddAlt1'
import {
  Avatar,
  Box,
  Button,
  Card,
  Chip,
  List,
  ListItem,
  ListItemAvatar,
  ListItemText,
  Typography,
  useMediaQuery,
} from '@mui/material'
import { useState } from 'react'
import { Link, useNavigate } from 'react-router'
import { AddButton } from '../../../ui/AddButton'
import { useCore } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import { Loaded } from '../../../ui/Loaded'
import { MasterDetailLayout, useIsWide } from '../../../ui/layout'
import { Page } from '../../../ui/Page'
import { PaddedSectionTitle } from '../../../ui/rows'
import type { StaffList } from '../staff-views'
import { StaffEditor } from './StaffEditor'

export function Component() {
  const staff = useCore((core) => core.staff.list)
  const isWide = useIsWide()
  // On a window less than 500 pixels high the add button moves from its floating place into the
  // header. The two conditions below are opposites, so once the list is loaded exactly one of the
  // buttons shows.
  const isLow = useMediaQuery('(max-height: 499px)')
  const navigate = useNavigate()
  // undefined leaves the right side with its placeholder, 'baru' opens an empty form, and anything
  // else is the id of a person.
  const [openId, setOpenId] = useState<string>()
  const open = (id: string) => (isWide ? setOpenId(id) : navigate(`/staf/${id}`))
  // The same word is the last part of the route /staf/baru and the value that the detail side
  // turns into an undefined id. It has to stay alike in all of these places.
  const add = () => open('baru')
  return (
    <Page
      title="Staf & PIN"
      width={isWide ? 1280 : 760}
      actions={
        <>
          <Button component={Link} to="/peran" data-testid="staff-roles">
            Peran
          </Button>
          {staff.data?.maySeeActivity && (
            <Button component={Link} to="/aktivitas" data-testid="staff-activity">
              Aktivitas
            </Button>
          )}
          {staff.data && (isWide || isLow) && (
            <Button startIcon={<PersonAddAlt1 />} onClick={add}>
              Tambah staf
            </Button>
          )}
        </>
      }
      floating={
        staff.data &&
        !isWide &&
        !isLow && (
          <AddButton label="Tambah staf" to="/staf/baru" icon={PersonAddAlt1} testId="staff-add" />
        )
      }
    >
      <Loaded from={staff}>
        {(view) => {
          // A window that was wide may become narrow while openId is still set; withholding it
          // then keeps a row from looking selected with no editor beside it.
          const list = <People {...view} openId={isWide ? openId : undefined} onOpen={open} />
          // The editor's key is openId, so choosing another person mounts a new form instead of
          // carrying over what was typed for the one before. Saving clears openId and brings the
          // placeholder back.
          return isWide ? (
            <MasterDetailLayout
              list={<Box sx={{ pr: 3 }}>{list}</Box>}
              detail={
                openId && (
                  <Box sx={besideLongList}>
                    <StaffEditor
                      key={openId}
                      id={openId === 'baru' ? undefined : openId}
                      onSaved={() => setOpenId(undefined)}
                    />
                  </Box>
                )
              }
              placeholder='Pilih staf di kiri, atau ketuk "Tambah staf".'
            />
          ) : (
            list
          )
        }}
      </Loaded>
    </Page>
  )
}

/** The form stays in sight, however far down the list the person was. */
const besideLongList = {
  position: 'sticky',
  top: 64,
  alignSelf: 'start',
  maxWidth: 688,
  maxHeight: 'calc(100dvh - 80px)',
  overflowY: 'auto',
  px: 3,
} as const

/**
 * Extends the loaded list because Component spreads the whole view into People; a new field of
 * StaffList arrives here by itself.
 */
interface PeopleProps extends StaffList {
  openId: string | undefined
  /**
   * People only reports the id; whether that opens a panel or a page is decided by the caller.
   */
  onOpen: (id: string) => void
}

/**
 * Inactive people stay in the list with a greyed name. The avatar takes the first character by
 * spreading the name, which doesn't cut an emoji in half as name[0] would: 'budi' gives B, and a
 * name without characters gives a question mark. The roles at the bottom are for reading only.
 */
const People = ({ staff, roles, openId, onOpen }: PeopleProps) => (
  <>
    <Typography color="textSecondary" sx={{ pb: 2 }}>
      Setiap staf masuk dengan nama & PIN sendiri. Peran menentukan apa yang boleh dilakukan.
    </Typography>
    <Card>
      <List disablePadding>
        {staff.map(({ id, name, summary, active, isSelf }) => (
          <ListRow
            key={id}
            leading={
              <ListItemAvatar>
                <Avatar>{[...name][0]?.toUpperCase() ?? '?'}</Avatar>
              </ListItemAvatar>
            }
            title={
              <Typography component="span" color={active ? undefined : 'textSecondary'}>
                {name}
              </Typography>
            }
            details={summary}
            selected={id === openId}
            onClick={() => onOpen(id)}
            {...(isSelf && { trailing: <Chip label="Anda" size="small" /> })}
            testId={`staff-${id}`}
          />
        ))}
      </List>
    </Card>
    <PaddedSectionTitle>Peran</PaddedSectionTitle>
    <List disablePadding>
      {roles.map(({ id, label, description }) => (
        <ListItem key={id} disableGutters>
          <ListItemText primary={label} secondary={description} />
        </ListItem>
      ))}
    </List>
  </>
)
