import { useEffect, useState } from 'react'
import {
  Button,
  Dialog,
  DialogTrigger,
  Heading,
  Input,
  Label,
  ListBox,
  ListBoxItem,
  Modal,
  ModalOverlay,
  Popover,
  Select,
  SelectValue,
  TextField,
} from 'react-aria-components'
import { createRoot } from 'react-dom/client'

interface Appointment {
  readonly id?: number
  readonly title: string
  readonly day: string
  readonly time: string
}

const days = ['Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday']
const times = ['09:00', '10:00', '11:00', '14:00', '15:00', '16:00', '17:00']
const overlay = { position: 'fixed', inset: 0, background: '#0006', zIndex: 5 } as const
const sheet = { width: 320, margin: '120px auto', padding: 24, background: 'white' }

async function told(appointment?: Appointment): Promise<readonly Appointment[]> {
  const headers = { 'content-type': 'application/json' }
  const change = appointment && { method: 'POST', headers, body: JSON.stringify(appointment) }
  return (await fetch('/api/appointments', change)).json()
}

function Week() {
  const [appointments, setAppointments] = useState<readonly Appointment[]>([])
  const [carried, setCarried] = useState<Appointment>()
  const put = async (appointment?: Appointment) => setAppointments(await told(appointment))
  // biome-ignore lint/correctness/useExhaustiveDependencies: once
  useEffect(() => void put(), [])
  return (
    <main>
      <h1>This week</h1>
      <div style={{ display: 'flex', gap: 8, marginTop: 16 }}>
        {days.map((day) => (
          <section
            key={day}
            aria-label={day}
            style={{ flex: 1, minHeight: 300, background: '#f3f3f3', padding: 8, userSelect: 'none' }}
            onPointerUp={() => {
              if (carried && carried.day !== day) void put({ ...carried, day })
              setCarried(undefined)
            }}
          >
            <h2 style={{ fontSize: 15 }}>{day}</h2>
            <NewAppointment day={day} onMade={put} />
            {appointments
              .filter((each) => each.day === day)
              .map((each) => (
                <button
                  type="button"
                  key={each.id}
                  style={{ width: '100%', opacity: carried === each ? 0.5 : 1 }}
                  onPointerDown={() => setCarried(each)}
                >
                  {each.time} {each.title}
                </button>
              ))}
          </section>
        ))}
      </div>
    </main>
  )
}

function NewAppointment({
  day,
  onMade,
}: {
  day: string
  onMade: (appointment: Appointment) => Promise<void>
}) {
  const [title, setTitle] = useState('')
  const [time, setTime] = useState('09:00')
  return (
    <DialogTrigger>
      <Button aria-label={`New appointment on ${day}`}>+</Button>
      <ModalOverlay style={overlay}>
        <Modal style={sheet}>
          <Dialog>
            {({ close }) => (
              <>
                <Heading slot="title">New appointment on {day}</Heading>
                <TextField value={title} onChange={setTitle}>
                  <Label>Title</Label> <Input />
                </TextField>
                <Select selectedKey={time} onSelectionChange={(key) => setTime(String(key))}>
                  <Label>Time</Label>{' '}
                  <Button>
                    <SelectValue /> ▾
                  </Button>
                  <Popover style={{ background: 'white', border: '1px solid' }}>
                    <ListBox>
                      {times.map((each) => (
                        <ListBoxItem key={each} id={each}>
                          {each}
                        </ListBoxItem>
                      ))}
                    </ListBox>
                  </Popover>
                </Select>
                <Button
                  onPress={async () => {
                    await onMade({ title, day, time })
                    close()
                  }}
                >
                  Save
                </Button>
              </>
            )}
          </Dialog>
        </Modal>
      </ModalOverlay>
    </DialogTrigger>
  )
}

createRoot(document.getElementById('app') as HTMLElement).render(<Week />)
