export interface BrowserSettingsOption {
  readonly value: string
  readonly label: string
}

export interface BrowserSettingsValidationRule {
  readonly kind: 'required'
  /** Shown when the rule fails. */
  readonly message: string
}

/** What each kind of field edits. */
interface FieldValues {
  readonly text: string
  readonly password: string
  /** Several lines. */
  readonly textarea: string
  readonly switcher: boolean
  readonly checkbox: boolean
  readonly dropdown: string
  readonly segmented: string
  readonly choice: string
  /** From 0 to 1. */
  readonly slider: number
  /** From 0 to 100. */
  readonly stepper: number
  readonly number: number
  readonly multiChoice: readonly string[]
  readonly stringList: readonly string[]
}

export type BrowserSettingsFieldKind = keyof FieldValues
/** None is a field without a value. */
export type FieldValue = FieldValues[BrowserSettingsFieldKind] | undefined

/** One question of a form, as data. */
export interface BrowserSettingsField {
  /** Names the field in the form's values and, behind "browser-settings-field-", its element. */
  readonly key: string
  readonly label: string
  readonly description?: string | undefined
  readonly kind: BrowserSettingsFieldKind
  /** Holds until the form has a value under the key. */
  readonly value?: FieldValue
  /** What a reset gives it. */
  readonly defaultValue?: FieldValue
  /** For the kinds that choose. */
  readonly options?: readonly BrowserSettingsOption[]
  readonly validationRules?: readonly BrowserSettingsValidationRule[]
  /** The hint in an empty text. */
  readonly placeholder?: string
}

export interface BrowserSettingsSection {
  readonly title: string
  readonly fields: readonly BrowserSettingsField[]
}

/** By the fields' keys. */
export type FormValues = Readonly<Record<string, FieldValue>>

export function fieldValue({ key, value }: BrowserSettingsField, values: FormValues): FieldValue {
  return Object.hasOwn(values, key) ? values[key] : value
}

/** The message of the first rule that the value breaks. */
export function validationMessage(
  { validationRules = [] }: BrowserSettingsField,
  value: FieldValue,
): string | undefined {
  const isMissing = typeof value === 'object' ? value.length === 0 : `${value ?? ''}`.trim() === ''
  return isMissing ? validationRules.find(({ kind }) => kind === 'required')?.message : undefined
}

export interface EnumerationField<Member extends string> {
  readonly key: string
  readonly label: string
  readonly description?: string | undefined
  /** The name of the type, which stands before each member in the options' values. */
  readonly enumeration: string
  readonly members: readonly Member[]
  readonly current: Member
  readonly defaultMember: Member
  readonly labelOf: (member: Member) => string
}

/** A dropdown for a value that is one of a few. `memberOf` reads what it answers. */
export function enumerationField<Member extends string>({
  enumeration,
  members,
  current,
  defaultMember,
  labelOf,
  ...names
}: EnumerationField<Member>): BrowserSettingsField {
  const valueOfMember = (member: Member) => `${enumeration}.${member}`
  return {
    ...names,
    kind: 'dropdown',
    value: valueOfMember(current),
    defaultValue: valueOfMember(defaultMember),
    options: members.map((member) => ({ value: valueOfMember(member), label: labelOf(member) })),
  }
}

export function memberOf<Member extends string>(
  members: readonly Member[],
  chosen: FieldValue,
): Member | undefined {
  return members.find((member) => typeof chosen === 'string' && chosen.split('.').at(-1) === member)
}
