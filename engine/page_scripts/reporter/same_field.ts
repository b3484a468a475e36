import { cutText, longest } from '../../../protocol/page_lengths.ts'
import type { FormField } from '../../../protocol/page_reports.ts'
import { originalLabelOf } from '../original_text.ts'
import { kindOf } from './form_fields.ts'
import { beginningBefore, rowAround } from './names_around.ts'

type Names = Pick<FormField, 'kind'> & Required<Pick<FormField, 'name' | 'id' | 'option'>>
type Traits = Names & Required<Pick<FormField, 'looks' | 'row' | 'place' | 'isOnly'>>

/** Names that frameworks make up anew with each load. */
const madeUp =
  /^(el-id-|ember|ext-|headlessui-|mat-|mui-|rc_select_|react-select-|tiny-|__BVID__|p[rv]_id_).*\d|[:«]r\w{1,2}[:»]|_r_\w+_|\d{12}|[\da-f]{8}-[\da-f]{4}-/i

/** By what the fields of a page are known again in a new copy of it. Pages have thousands, so each is looked at once. */
export class KnownFields {
  readonly #present: readonly HTMLElement[]
  readonly #named: ReadonlyMap<string, readonly HTMLElement[]>
  readonly #alike = new Map<string, ReadonlyMap<string, readonly HTMLElement[]>>()
  readonly #rows = new Map<Element, string>()
  #labels: ReadonlyMap<string, Element> | undefined

  constructor(present: readonly HTMLElement[]) {
    this.#present = present
    this.#named = Map.groupBy(present, (field) => keyOf(namesOf(field)))
  }

  traitsOf(field: HTMLElement): Traits {
    const names = namesOf(field)
    const [looks, row] = [this.#looksOf(field), this.#rowOf(field)]
    const place = this.#alikeIn(names, looks, row).indexOf(field)
    return { ...names, looks, row, place, isOnly: isNamed(names) && this.#namedLike(names).length === 1 }
  }

  /** None where it isn't there, or not yet: in another, its text would say something else. */
  find(kept: FormField): HTMLElement | undefined {
    const { kind = 'text', index, name, id, option = '', looks, row = '', place = 0, isOnly } = kept
    const names = { kind, name, id, option }
    const [first, ...others] = this.#namedLike(names)
    // As earlier versions have kept it.
    if (looks === undefined) return [first, ...others].find((field) => field === this.#present[index])
    // What it is called may change with the page's language, or with what stands in it.
    if (first && others.length === 0 && isOnly) return this.#rowOf(first) === row ? first : undefined
    return this.#alikeIn(names, looks, row)[place]
  }

  /** In its place, where the page has drawn a form anew. */
  successorOf(field: HTMLElement): HTMLElement | undefined {
    const names = namesOf(field)
    const [next, ...others] = this.#namedLike(names)
    return isNamed(names) && others.length === 0 ? next : undefined
  }

  #namedLike(names: Names): readonly HTMLElement[] {
    return this.#named.get(keyOf(names)) ?? []
  }

  #alikeIn(names: Names, looks: string, row: string): readonly HTMLElement[] {
    const key = keyOf(names)
    const alike =
      this.#alike.get(key) ??
      Map.groupBy(this.#namedLike(names), (field) =>
        JSON.stringify([this.#looksOf(field), this.#rowOf(field)]),
      )
    this.#alike.set(key, alike)
    return alike.get(JSON.stringify([looks, row])) ?? []
  }

  #rowOf(field: HTMLElement): string {
    const row = rowAround(field)
    const name = row ? (this.#rows.get(row) ?? cutText(beginningBefore(row), longest.name)) : ''
    if (row) this.#rows.set(row, name)
    return name
  }

  /** What kind of field a person sees, and what it is called there; its surroundings where it isn't called anything. */
  #looksOf(field: HTMLElement): string {
    this.#labels ??= new Map([...document.querySelectorAll('label')].map((label) => [label.htmlFor, label]))
    const label = (field.id && this.#labels.get(field.id)) || field.closest('label')
    const [told, toldInEditor] = ['aria-label', 'data-placeholder'].map((name) => field.getAttribute(name))
    const called = [
      told,
      originalLabelOf(field, 'placeholder'),
      toldInEditor,
      label && beginningBefore(label),
    ]
      .filter(Boolean)
      .join(' ')
    const { type = field.localName } = field as Partial<HTMLInputElement>
    return cutText(`${type} ${called || surroundingsOf(field)}`, longest.name)
  }
}

const keyOf = ({ kind, name, id, option }: Names) => JSON.stringify([kind, name, id, option])

const isNamed = ({ name, id }: Names) => name !== '' || id !== ''

function namesOf(field: HTMLElement): Names {
  const kind = kindOf(field)
  // Those that belong together share their name.
  const option = kind === 'tick' ? (field.getAttribute('value') ?? '') : ''
  return { kind, name: nameOf(field), id: lasting(field.id), option: cutText(option, longest.name) }
}

export function nameOf(field: HTMLElement): string {
  return lasting(field.getAttribute('name') ?? '')
}

function lasting(given: string): string {
  return madeUp.test(given) ? '' : cutText(given, longest.name)
}

function surroundingsOf({ parentElement }: Element): string {
  return parentElement ? `${parentElement.localName} ${surroundingsOf(parentElement)}` : ''
}
