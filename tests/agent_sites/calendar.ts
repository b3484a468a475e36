import { type Answer, page, type Site, type Visit } from './site.ts'

export interface Appointment {
  readonly id: number
  title: string
  day: string
  time: string
}

/** One week, with a dialog for new appointments; those there are moved by drawing them to another day. */
export class Calendar implements Site {
  readonly appointments: Appointment[] = [
    { id: 1, title: 'Team meeting', day: 'Monday', time: '10:00' },
    { id: 2, title: 'Haircut', day: 'Wednesday', time: '17:00' },
  ]

  answer({ method, path, body }: Visit): Answer | undefined {
    if (path === '/') return page({ title: 'Calendar', body: '', client: 'week' })
    if (path !== '/api/appointments') return undefined
    if (method === 'POST') {
      const known = this.appointments.find(({ id }) => id === body.id)
      if (known) Object.assign(known, body)
      else this.appointments.push({ ...(body as unknown as Appointment), id: this.appointments.length + 1 })
    }
    return { data: this.appointments }
  }
}
