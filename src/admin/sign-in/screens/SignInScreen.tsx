/*
 * Signs a person in with two steps on one screen: first their name in a list, then their PIN. Only
 * the chosen id is kept here, and the person is looked up in the newest list at each render.
 * UserList and PinEntry take each other's place, so each starts afresh when it appears. Outside a
 * demo the loaded names are also remembered on the phone for the next start.
 */
import {
  Avatar,
  Box,
  Button,
  Card,
  CardActionArea,
  List,
  Typography,
  useMediaQuery,
} from '@mui/material'
import { useEffect, useRef, useState } from 'react'
import { useBackToClose } from '../../../ui/back-to-close'
import { useBottomEdge } from '../../../ui/bottom-edge'
import { useAction, useCore } from '../../../ui/core'
import { DemoBanner } from '../../../ui/DemoBanner'
import { Loaded } from '../../../ui/Loaded'
import { Page } from '../../../ui/Page'
import { appIdentity } from '../../../values/identity'
import { samplePin } from '../../../values/sample-pin'
import type { LoginUser } from '../sign-in'
import { PinPad } from './PinPad'
import { inTheirPlaces, rememberPeople } from './remembered-people'

export function SignInScreen() {
  const users = useCore((core) => core.signIn.users)
  const isDemo = useCore((core) => core.app.isDemo)
  const [chosenId, setChosenId] = useState<string>()
  useEffect(() => {
    // isDemo.data is undefined until it has loaded, so the comparison with false waits for a clear
    // answer and keeps the people of a demo from being remembered.
    if (users.data && isDemo.data === false) rememberPeople(users.data)
  }, [users.data, isDemo.data])
  return (
    <Page title={appIdentity.productName} first width={760}>
      <Loaded from={users}>
        {(list) => {
          // If the chosen person drops out of the list, nothing is found and the screen falls back
          // to the names.
          const chosen = list.find(({ id }) => id === chosenId)
          return chosen ? (
            <PinEntry user={chosen} onLeave={() => setChosenId(undefined)} />
          ) : (
            <UserList users={list} onChoose={setChosenId} />
          )
        }}
      </Loaded>
    </Page>
  )
}

function UserList({ users, onChoose }: { users: LoginUser[]; onChoose: (userId: string) => void }) {
  // Keeps the list of the first render as the order on screen, while users goes on changing. With
  // A and B shown and B and C arriving, A turns into an invisible gap, B stays in place and C is
  // added below. Coming back from the PIN starts with the new list, without gaps.
  const [shown] = useState(users)
  return (
    <Box sx={{ maxWidth: 520, mx: 'auto' }}>
      <DemoBanner />
      <Typography variant="h5" component="h2" sx={{ mb: 2.5 }}>
        Siapa yang bertugas?
      </Typography>
      <List disablePadding sx={{ display: 'grid', gap: 1.5 }}>
        {inTheirPlaces(shown, users).map(({ isGone, ...user }) => (
          <Card key={user.id} component="li" sx={{ visibility: isGone ? 'hidden' : undefined }}>
            <CardActionArea
              onClick={() => onChoose(user.id)}
              data-testid={`login-${user.username}`}
            >
              <Box sx={{ display: 'flex', alignItems: 'center', gap: 2, p: 2 }}>
                <UserAvatar name={user.name} />
                <div>
                  <Typography variant="subtitle1">{user.name}</Typography>
                  <Typography variant="body2" color="textSecondary">
                    {user.username}
                  </Typography>
                </div>
              </Box>
            </CardActionArea>
          </Card>
        ))}
      </List>
    </Box>
  )
}

/**
 * Puts the name above the keys, or beside them on a low landscape screen. The back gesture and the
 * Ganti button both lead to the list, though the button is disabled while a PIN is being checked.
 */
function PinEntry({ user, onLeave }: { user: LoginUser; onLeave: () => void }) {
  const signIn = useAction((core) => core.signIn.signIn)
  const isDemo = useCore((core) => core.app.isDemo)
  const keys = useRef<HTMLDivElement>(null)
  useBottomEdge(keys)
  useBackToClose(true, onLeave)
  // A landscape screen 639 pixels high gets two columns, one of 640 pixels a single one.
  const isLow = useMediaQuery('(max-height: 639px) and (orientation: landscape)')
  return (
    <Box
      sx={{
        display: 'flex',
        flexDirection: isLow ? 'row' : 'column',
        justifyContent: 'space-between',
        alignItems: 'center',
        gap: 2,
        minHeight: 'calc(100dvh - 104px)',
      }}
    >
      <Box sx={{ flex: isLow ? 1 : 'none', width: '100%', maxWidth: 480 }}>
        <DemoBanner />
        <Box
          sx={{
            display: 'flex',
            flexDirection: isLow ? 'column' : 'row',
            alignItems: 'center',
            columnGap: 2,
          }}
        >
          <UserAvatar name={user.name} size={isLow ? '4rem' : undefined} />
          <Box sx={isLow ? { textAlign: 'center' } : { flex: 1, minWidth: 0 }}>
            <Typography variant="subtitle1" component="h2">
              {user.name}
            </Typography>
            <Typography color="textSecondary">Masukkan PIN</Typography>
            {isDemo.data && <Typography variant="body2">PIN contoh: {samplePin}</Typography>}
          </Box>
          <Button onClick={onLeave} disabled={signIn.busy}>
            Ganti
          </Button>
        </Box>
      </Box>
      <Box
        ref={keys}
        sx={{
          flex: isLow ? 1 : 'none',
          width: '100%',
          maxWidth: isLow ? 360 : 420,
          // Whatever stands above, also in large letters, the keys are in reach.
          position: 'sticky',
          bottom: 24,
          bgcolor: 'background.default',
          boxShadow: '0 24px var(--mui-palette-background-default)',
        }}
      >
        <PinPad busy={signIn.busy} onSubmit={(pin) => signIn.run(user.id, pin)} />
      </Box>
    </Box>
  )
}

/**
 * Spreading splits the name by code points, so a first character made of two UTF-16 units isn't
 * cut in half. An empty name gives no letter and no error.
 */
const UserAvatar = ({ name, size }: { name: string; size?: string | undefined }) => (
  <Avatar
    sx={{ width: size, height: size, bgcolor: 'primary.main', color: 'primary.contrastText' }}
  >
    {[...name][0]?.toUpperCase()}
  </Avatar>
)
