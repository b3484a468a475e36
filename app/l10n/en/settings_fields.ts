import type { Argument } from '../forms.ts'
import type { Texts } from '../zh.ts'

export const settingsFields: Texts['settingsFields'] = {
  inputPlaceholder: ({ label }: { label: Argument }) => `Enter ${label}`,
  defaultValue: ({ value }: { value: Argument }) => `Default: ${value}`,
  addItem: 'Add Item',
  addContext: ({ label }: { label: Argument }) => `Add ${label}`,
  newItemPlaceholder: 'New item name...',
  add: 'Add',
  numberPlaceholder: 'Enter a number',
  unset: 'Not Set',
  on: 'On',
  off: 'Off',
  save: 'Save',
  saving: 'Saving...',
  fields: 'Fields',
}
