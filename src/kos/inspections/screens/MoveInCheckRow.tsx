/*
 * Renders the list row of a lease's move-in check. With an id and permission to open, the row is a
 * link to that check; without an id, a click creates the check first and then goes to the same
 * address.
 */
import FactCheckOutlined from '@mui/icons-material/FactCheckOutlined'
import TaskAlt from '@mui/icons-material/TaskAlt'
import { useNavigate } from 'react-router'
import { useAction } from '../../../ui/core'
import { ListRow } from '../../../ui/ListRow'
import type { moveInCheck } from '../move-in-check'

interface MoveInCheckRowProps {
  leaseId: string
  check: ReturnType<typeof moveInCheck>
}

/** Opens the check at move-in, or starts it. */
export function MoveInCheckRow({
  leaseId,
  check: { id, isDone, text, canOpen },
}: MoveInCheckRowProps) {
  const navigate = useNavigate()
  const start = useAction((core) => core.inspections.start)
  const begin = async () => {
    const started = await start.run('MASUK', leaseId)
    // Without a result from `run` the user stays on the lease page; otherwise `value` is the id of
    // the check.
    if (started) navigate(`/cek-kondisi/${started.value}`)
  }
  return (
    <ListRow
      icon={isDone ? TaskAlt : FactCheckOutlined}
      title={text}
      testId="lease-check-in"
      {...(canOpen && (id ? { to: `/cek-kondisi/${id}` } : { onClick: begin }))}
    />
  )
}
