import { type FormEvent, useEffect, useRef, useState } from 'react'
import { Button, ComboBox, Input, Label, ListBox, ListBoxItem, Popover } from 'react-aria-components'
import { createRoot } from 'react-dom/client'

const towns = ['Aarhus', 'Bergen', 'Ghent', 'Graz', 'Lund', 'Lyon', 'Porto', 'Turku', 'Utrecht', 'Zagreb']

/** Nobody outside can reach its field; the form gets its value all the same. */
class PhoneField extends HTMLElement {
  static readonly formAssociated = true
  readonly #internals = this.attachInternals()

  connectedCallback(): void {
    const root = this.attachShadow({ mode: 'closed' })
    root.innerHTML = '<label>Telephone <input type="tel"></label>'
    const input = root.querySelector('input') as HTMLInputElement
    input.addEventListener('input', () => this.#internals.setFormValue(input.value))
  }
}
customElements.define('phone-field', PhoneField)

function JoinForm() {
  const [name, setName] = useState('')
  const [town, setTown] = useState<string>()
  const [licence, setLicence] = useState<string>()
  const [isSaved, setSaved] = useState(false)
  const phone = useRef<HTMLDivElement>(null)
  useEffect(() => {
    phone.current?.append(document.createElement('phone-field'))
    phone.current?.querySelector('phone-field')?.setAttribute('name', 'phone')
    addEventListener('message', ({ data }) => setLicence(data.token))
  }, [])
  const save = async (event: FormEvent<HTMLFormElement>) => {
    event.preventDefault()
    const fields = Object.fromEntries(new FormData(event.currentTarget))
    if (!confirm(`Save the details of ${name}?`)) return
    await fetch('/api/members', {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify({ ...fields, name, town, licence }),
    })
    setSaved(true)
  }
  return (
    <main>
      <h1>Join the rowing club</h1>
      <form onSubmit={save}>
        <label>
          Full name <input value={name} onChange={({ target }) => setName(target.value)} />
        </label>
        <label>
          Boat class{' '}
          <select name="boat">
            <option value="">Choose</option>
            <option value="1x">Single</option>
            <option value="2x">Double</option>
            <option value="8+">Eight</option>
          </select>
        </label>
        <label>
          Date of birth <input type="date" name="born" />
        </label>
        <ComboBox onSelectionChange={(key) => setTown(key === null ? undefined : String(key))}>
          <Label>Home town</Label> <Input />
          <Button>▼</Button>
          <Popover style={{ background: 'white', border: '1px solid' }}>
            <ListBox>
              {towns.map((each) => (
                <ListBoxItem key={each} id={each}>
                  {each}
                </ListBoxItem>
              ))}
            </ListBox>
          </Popover>
        </ComboBox>
        <div ref={phone} />
        <iframe title="Licence" src="http://licences.test/field" style={{ height: 60, border: 0 }} />
        <div>
          <button type="submit">Save</button>
        </div>
      </form>
      <p role="status">{isSaved && 'Saved. Welcome aboard!'}</p>
    </main>
  )
}

createRoot(document.getElementById('app') as HTMLElement).render(<JoinForm />)
