import { type Answer, escaped, page, type Site, type Visit } from './site.ts'

interface Parcel {
  readonly number: number
  readonly town: string
  status: string
}

const towns = ['Bergen', 'Graz', 'Lund', 'Porto', 'Turku']
const statuses = ['New', 'Packed', 'Shipped', 'Lost']

/** A thousand rows on one page, and a list that has only what is in sight. */
export class Tables implements Site {
  readonly parcels: Parcel[] = Array.from({ length: 1000 }, (_, index) => ({
    number: 4000 + index,
    town: towns[(index * 7) % 5] as string,
    status: statuses[index % 3] as string,
  }))
  readonly called: string[] = []

  answer({ method, path, body }: Visit): Answer | undefined {
    if (path === '/parcels') return this.#parcelsPage()
    if (path === '/customers') return customers
    if (path === '/api/call' && method === 'POST') {
      this.called.push(String(body.name))
      return { data: {} }
    }
    if (path !== '/api/status' || method !== 'POST') return undefined
    const parcel = this.parcels.find(({ number }) => number === body.number)
    if (parcel) parcel.status = String(body.status)
    return { data: {} }
  }

  #parcelsPage(): string {
    const rows = this.parcels.map(
      ({ number, town, status }) =>
        `<tr><th scope="row">${number}</th><td>${escaped(town)}</td><td><select aria-label="Status of ${number}" data-number="${number}">${statuses.map((each) => `<option${each === status ? ' selected' : ''}>${each}</option>`).join('')}</select></td><td><a href="/parcels/${number}">Details</a></td></tr>`,
    )
    return page({
      title: 'Parcels',
      body: `<header><b>Parcels</b></header><main><table><thead><tr><th>Number</th><th>Town</th><th>Status</th><th></th></tr></thead><tbody>${rows.join('')}</tbody></table></main>`,
      script: `
document.querySelector('tbody').addEventListener('change', ({ target }) => fetch('/api/status', {
  method: 'POST', headers: { 'content-type': 'application/json' },
  body: JSON.stringify({ number: Number(target.dataset.number), status: target.value }),
}))`,
    })
  }
}

const customers = page({
  title: 'Customers',
  body: `<main><h1>Customers</h1><div id="list" role="list" aria-label="Customers" tabindex="0" style="height:420px;overflow:auto;position:relative;border:1px solid #999"><div id="room" style="height:12000px"></div></div><p role="status"></p></main>`,
  script: `
const list = document.getElementById('list')
const first = ['Ada', 'Bo', 'Carla', 'Dag', 'Eva', 'Finn', 'Greta', 'Hugo', 'Ida', 'Jon']
const last = ['Moreau', 'Nilsen', 'Okafor', 'Petit', 'Quist', 'Rossi', 'Silva', 'Tamm', 'Urban', 'Vega']
const nameOf = (row) => first[row % 10] + ' ' + last[Math.floor(row / 10) % 10] + ' ' + (row + 1)
function draw() {
  for (const each of list.querySelectorAll('[role=listitem]')) each.remove()
  const from = Math.floor(list.scrollTop / 40)
  for (let row = from; row < Math.min(from + 12, 300); row++) {
    const item = document.createElement('div')
    item.setAttribute('role', 'listitem')
    item.style = 'position:absolute;left:8px;top:' + row * 40 + 'px;height:40px'
    item.append(nameOf(row) + ' ')
    const button = document.createElement('button')
    button.textContent = 'Put on call list'
    button.setAttribute('aria-label', 'Put ' + nameOf(row) + ' on call list')
    button.addEventListener('click', async () => {
      await fetch('/api/call', { method: 'POST', headers: { 'content-type': 'application/json' }, body: JSON.stringify({ name: nameOf(row) }) })
      document.querySelector('[role=status]').textContent = nameOf(row) + ' is on the list'
    })
    item.append(button)
    list.append(item)
  }
}
list.addEventListener('scroll', draw)
draw()`,
})
