/*
 * Lists the vehicles of a lease and lets the user add one or stop one. Adding opens
 * AddVehicleDialog, but only if the house has a parking fee; otherwise a message says where to set
 * one. Stopping asks for the last day of parking and saves it through core.leases.stopVehicle. Two
 * pieces of local state decide which dialog is shown.
 */
import DirectionsCarOutlined from '@mui/icons-material/DirectionsCarOutlined'
import TwoWheeler from '@mui/icons-material/TwoWheeler'
import { Button, Card, List, ListItem, ListItemIcon, ListItemText, Typography } from '@mui/material'
import { useState } from 'react'
import { AskDayDialog } from '../../../../ui/AskDayDialog'
import { PaddedSectionTitle } from '../../../../ui/rows'
import { showSnack } from '../../../../ui/snackbar'
import type { LeasePage } from '../../lease-page'
import { AddVehicleDialog } from './AddVehicleDialog'

export function VehiclesSection({ lease }: { lease: LeasePage }) {
  // canAdd rules the add button for the whole section, while canStop is read from each row, so a
  // list may offer one without the other.
  const { canAdd, rows, parkingFees } = lease.vehicles
  const [isAdding, setAdding] = useState(false)
  // Holds the id of the vehicle being stopped and doubles as the open flag of the day dialog.
  // Closing sets it back to undefined, and the next tap on Berhenti puts another id in.
  const [stopping, setStopping] = useState<string>()
  // An empty list is still shown to someone who can add, with 'Belum ada kendaraan.' and the
  // button. Without that right and without rows there is nothing to tell. The check stands after
  // the hooks, since they must run on each render.
  if (!canAdd && rows.length === 0) return null
  const add = () => {
    // AddVehicleDialog takes its first fee from this list and needs at least one to be of use, so
    // it isn't opened for an empty list.
    if (parkingFees.length > 0) setAdding(true)
    else showSnack('Belum ada biaya parkir. Isi di Pengaturan, Biaya lain.')
  }
  return (
    <section>
      <PaddedSectionTitle
        trailing={
          canAdd && (
            <Button onClick={add} data-testid="lease-vehicle-add">
              Tambah kendaraan
            </Button>
          )
        }
      >
        Kendaraan
      </PaddedSectionTitle>
      <Card>
        <List disablePadding>
          {rows.length === 0 && (
            <ListItem>
              <ListItemText secondary="Belum ada kendaraan." />
            </ListItem>
          )}
          {rows.map(({ id, plate, isCar, details, problem, canStop }) => (
            <ListItem key={id} data-testid={`lease-vehicle-${plate}`}>
              <ListItemIcon>{isCar ? <DirectionsCarOutlined /> : <TwoWheeler />}</ListItemIcon>
              <ListItemText
                primary={plate}
                secondary={
                  <>
                    {details}
                    {problem && (
                      <Typography
                        component="span"
                        variant="body2"
                        color="error"
                        sx={{ display: 'block' }}
                      >
                        {problem}
                      </Typography>
                    )}
                  </>
                }
              />
              {canStop && (
                <Button onClick={() => setStopping(id)} data-testid={`lease-vehicle-stop-${plate}`}>
                  Berhenti
                </Button>
              )}
            </ListItem>
          ))}
        </List>
      </Card>
      {isAdding && <AddVehicleDialog lease={lease} onClose={() => setAdding(false)} />}
      {stopping && (
        <AskDayDialog
          title="Kendaraan berhenti"
          label="Hari terakhir parkir"
          startDay={lease.today}
          save={(core, day) => core.leases.stopVehicle(stopping, day)}
          doneText={() => 'Kendaraan berhenti, biaya berhenti mulai tagihan berikutnya'}
          onClose={() => setStopping(undefined)}
        />
      )}
    </section>
  )
}
