import { type Answer, page, type Site, type Visit } from './site.ts'

/** A club's forms: its own fields, those of a component library, and some in another site's frame. */
export class Forms implements Site {
  readonly members: Readonly<Record<string, unknown>>[] = []

  answer({ method, path, body }: Visit): Answer | undefined {
    if (path === '/join') return page({ title: 'Join the rowing club', body: '', client: 'join' })
    if (path === '/address') return addressForm
    if (path !== '/api/members' || method !== 'POST') return undefined
    if (!/^\d{5}$/.test(String(body.postcode ?? '00000')))
      return { status: 422, data: { postcode: 'A postcode has five digits' } }
    this.members.push(body)
    return { data: { number: this.members.length } }
  }
}

const addressFields = {
  first: 'First name',
  last: 'Last name',
  street: 'Street',
  postcode: 'Postcode',
  town: 'Town',
  phone: 'Telephone',
  contact: 'Emergency contact',
  notes: 'Notes',
}

/** A long one that says what is wrong with what it gets. */
const addressForm = page({
  title: 'Your address',
  body: `<main><h1>Your address</h1><form id="form" novalidate>
${Object.entries(addressFields)
  .map(
    ([key, name]) => `<label>${name} <input name="${key}"></label><p role="alert" data-error="${key}"></p>`,
  )
  .join('')}
<button>Save</button></form><p role="status"></p></main>`,
  script: `
const form = document.getElementById('form')
form.addEventListener('submit', async (event) => {
  event.preventDefault()
  for (const each of document.querySelectorAll('[data-error]')) each.textContent = ''
  const answer = await fetch('/api/members', { method: 'POST', headers: { 'content-type': 'application/json' }, body: JSON.stringify(Object.fromEntries(new FormData(form))) })
  const said = await answer.json()
  if (answer.ok) document.querySelector('[role=status]').textContent = 'Saved. Thank you!'
  else for (const [name, text] of Object.entries(said)) document.querySelector('[data-error=' + name + ']').textContent = text
})`,
})

/** Keeps what is typed into its frame, and tells the site around it only a token. */
export class Licences implements Site {
  readonly numbers = new Map<string, string>()

  answer({ method, path, body }: Visit): Answer | undefined {
    if (path === '/field')
      return page({
        title: 'Licence',
        body: '<label>Licence number <input id="number"></label>',
        script: `
document.getElementById('number').addEventListener('change', async ({ target }) => {
  const answer = await fetch('/api/number', { method: 'POST', headers: { 'content-type': 'application/json' }, body: JSON.stringify({ number: target.value }) })
  parent.postMessage(await answer.json(), '*')
})`,
      })
    if (path !== '/api/number' || method !== 'POST') return undefined
    const token = `token-${this.numbers.size + 1}`
    this.numbers.set(token, String(body.number))
    return { data: { token } }
  }
}
