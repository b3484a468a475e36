import { computeAccessibleName, getRole } from 'dom-accessibility-api'
import { cutText } from '../../../protocol/page_lengths.ts'
import { hasFormula, wordsWithFormulas } from '../formula_source.ts'
import { focusedElement } from './drawn_tree.ts'
import { referenceOf } from './references.ts'
import { isSecretField } from './secret_fields.ts'

const longestName = 150
const longestValue = 300
const mostOptions = 20

/** A page may write what looks like a reference of ours. */
export const plain = (text: string) =>
  text
    .replace(/\s+/g, ' ')
    .replace(/\[(d\d+e\d+)\]/g, '($1)')
    .trim()

export function nameOf(element: Element): string {
  const name =
    plain(nameWithFormulas(element) ?? computeAccessibleName(element)) ||
    plain(element.getAttribute('placeholder') ?? '')
  if (name !== '') return cutText(name, longestName)
  const inner = plain(element instanceof HTMLElement ? shownText(element) : (element.textContent ?? ''))
  if (inner !== '' && !isEditable(element)) return cutText(inner, longestName)
  return cutText(
    plain(element.getAttribute('name') ?? element.getAttribute('data-testid') ?? ''),
    longestName,
  )
}

/** By its letters alone, half of something is the same answer as one divided by twice of it. */
function nameWithFormulas(element: Element): string | undefined {
  if (element.hasAttribute('aria-label')) return undefined
  const ids = element.getAttribute('aria-labelledby')?.split(/\s+/) ?? []
  const named = ids.map((id) => document.getElementById(id)).filter((label) => label !== null)
  const { labels } = element as HTMLInputElement
  const own = isEditable(element) ? [] : [element]
  const holders = named.length > 0 ? named : labels?.length ? [...labels] : own
  return holders.some(hasFormula) ? holders.map(wordsWithFormulas).join(' ') : undefined
}

// biome-ignore lint/performance/useDomNodeTextContent: the other knows no lines, and tells what is hidden
const shownText = (element: HTMLElement) => element.innerText

export function roleOf(element: Element): string {
  const role = getRole(element)
  if (element instanceof HTMLInputElement) {
    const { type } = element
    if (type === 'file') return 'file field'
    if (['date', 'time', 'month', 'week', 'datetime-local', 'color'].includes(type)) return `${type} field`
  }
  if (role && role !== 'generic' && role !== 'none' && role !== 'presentation') return role
  if (isEditable(element)) return 'textbox'
  if (/^(canvas|video|audio)$/.test(element.localName)) return element.localName
  return element.localName === 'summary' ? 'button' : 'clickable'
}

export function isEditable(element: Element): element is HTMLElement {
  if (element instanceof HTMLTextAreaElement) return true
  if (element instanceof HTMLInputElement) return !wordless.has(element.type)
  return element instanceof HTMLElement && (element.isContentEditable || drawsOwnText(element))
}

/** An editor that draws its text itself, and hears from the engine only what is typed. */
export function drawsOwnText(element: Element): boolean {
  return 'editContext' in element && element.editContext !== null
}

/** Such as `textbox "Name" = "Ada" required [d1e5]`. */
export function describe(element: Element): string {
  const name = nameOf(element)
  const states = statesOf(element)
  return [roleOf(element), `"${name}"`, ...states, `[${referenceOf(element, name)}]`].join(' ')
}

function statesOf(element: Element): string[] {
  const states: string[] = []
  const value = shownValue(element)
  if (value !== undefined) states.push(`= "${cutText(plain(value), longestValue)}"`)
  if (isSecretField(element)) states.push('secret')
  const hint = element.getAttribute('placeholder') ?? element.getAttribute('aria-placeholder')
  if (hint && value === '') states.push(`(like "${cutText(plain(hint), longestValue)}")`)
  if (element instanceof HTMLSelectElement) states.push(optionsOf(element))
  const aria = (name: string) => element.getAttribute(`aria-${name}`)
  const isTicked = (element as HTMLInputElement).checked ?? aria('checked') === 'true'
  if (isTicked === true) states.push('checked')
  for (const name of ['pressed', 'selected', 'invalid']) if (aria(name) === 'true') states.push(name)
  const expanded = aria('expanded') ?? detailsState(element)
  if (expanded) states.push(expanded === 'true' ? 'expanded' : 'collapsed')
  const current = aria('current')
  if (current && current !== 'false') states.push('current')
  if (isDisabled(element)) states.push('disabled')
  if ((element as HTMLInputElement).readOnly) states.push('readonly')
  if ((element as HTMLInputElement).required || aria('required') === 'true') states.push('required')
  if (element === focusedElement()) states.push('focused')
  // What the engine would show beside it, once somebody has tried to send the form.
  const { validationMessage = '' } = element as HTMLInputElement
  if (validationMessage !== '' && element.matches(':user-invalid'))
    states.push(`refused: "${cutText(plain(validationMessage), longestValue)}"`)
  return states
}

function detailsState(element: Element): string | undefined {
  const { parentElement: parent } = element
  if (element.localName !== 'summary' || !(parent instanceof HTMLDetailsElement)) return undefined
  return String(parent.open)
}

export function isDisabled(element: Element): boolean {
  return element.matches(':disabled') || element.closest('[aria-disabled="true"], [inert]') !== null
}

const wordless = new Set(['checkbox', 'radio', 'button', 'submit', 'reset', 'image', 'file'])

function shownValue(element: Element): string | undefined {
  if (isSecretField(element)) return undefined
  if (element instanceof HTMLSelectElement)
    return [...element.selectedOptions].map(({ label }) => label).join(', ')
  if (element instanceof HTMLInputElement && element.type === 'file')
    return [...(element.files ?? [])].map(({ name }) => name).join(', ')
  if (element instanceof HTMLInputElement && wordless.has(element.type)) return undefined
  if (element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement) return element.value
  if (isEditable(element)) return shownText(element)
  return element.getAttribute('aria-valuetext') ?? element.getAttribute('aria-valuenow') ?? undefined
}

function optionsOf({ options }: HTMLSelectElement): string {
  const labels = [...options].slice(0, mostOptions).map(({ label }) => plain(label))
  const rest = options.length - labels.length
  return `(${labels.join(', ')}${rest > 0 ? `, and ${rest} more` : ''})`
}
