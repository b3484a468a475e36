import assert from 'node:assert/strict'
import { test } from 'node:test'
import { numberText, readNumber } from './number_text.ts'
import {
  enumerationField,
  type FieldValue,
  fieldValue,
  memberOf,
  validationMessage,
} from './settings_field.ts'

test('a needed value is missing when there is nothing to read in it', () => {
  const rules = [{ kind: 'required', message: 'missing' }] as const
  const isMissing = (value: FieldValue) =>
    validationMessage({ key: 'a', kind: 'text', label: 'A', validationRules: rules }, value) === 'missing'
  assert.deepEqual([undefined, ' ', [], 'a', 0, false, ['']].map(isMissing), [
    true,
    true,
    true,
    false,
    false,
    false,
    false,
  ])
})

test('a field shows its own value until the form has one, and that may be none', () => {
  const field = { key: 'a', kind: 'text', label: 'A', value: 'own' } as const
  assert.deepEqual(
    [fieldValue(field, {}), fieldValue(field, { a: '' }), fieldValue(field, { a: undefined })],
    ['own', '', undefined],
  )
})

test('a choice among members travels under the name of their type', () => {
  const members = ['light', 'dark'] as const
  const field = enumerationField({
    key: 'theme',
    label: 'Theme',
    enumeration: 'ThemeMode',
    members,
    current: 'dark',
    defaultMember: 'light',
    labelOf: (member) => member.toUpperCase(),
  })
  assert.deepEqual(field.options, [
    { value: 'ThemeMode.light', label: 'LIGHT' },
    { value: 'ThemeMode.dark', label: 'DARK' },
  ])
  assert.deepEqual([memberOf(members, field.value), memberOf(members, 'ThemeMode.pink')], ['dark', undefined])
})

test('a number keeps its digits as text, and what is no number yet is none', () => {
  assert.deepEqual([undefined, 3, 3.5, 0.75, 128_000].map(numberText), ['', '3.0', '3.5', '0.75', '128000.0'])
  assert.deepEqual(['', ' ', '3,5', '-', '1e3', 'x', '3.50'].map(readNumber), [
    undefined,
    undefined,
    3.5,
    undefined,
    1000,
    undefined,
    3.5,
  ])
})
