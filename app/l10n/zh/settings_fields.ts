import type { Argument } from '../forms.ts'

export const settingsFields = {
  inputPlaceholder: ({ label }: { label: Argument }) => `输入 ${label}`,
  defaultValue: ({ value }: { value: Argument }) => `默认值: ${value}`,
  addItem: '添加一项',
  addContext: ({ label }: { label: Argument }) => `添加${label}`,
  newItemPlaceholder: '输入新项',
  add: '添加',
  numberPlaceholder: '输入数值',
  unset: '未设置',
  on: '开启',
  off: '关闭',
  save: '保存',
  saving: '保存中',
  fields: '字段',
}
