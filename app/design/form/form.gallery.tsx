import { useState } from 'react'
import { pair } from '../../l10n/l10n.ts'
import { Example, type GallerySection } from '../gallery/gallery_section.tsx'
import { BrowserSettingsFieldGroup } from './BrowserSettingsFieldGroup.tsx'
import { SettingsFormFooter } from './SettingsFormFooter.tsx'
import {
  type BrowserSettingsField,
  type BrowserSettingsFieldKind,
  type FormValues,
  fieldValue,
  validationMessage,
} from './settings_field.ts'

const column = { width: '100%', maxWidth: 520 }

function fieldsOfEveryKind(): readonly BrowserSettingsField[] {
  const options = [
    { value: 'news', label: pair('新闻', 'News') },
    { value: 'science', label: pair('科学', 'Science') },
    { value: 'travel', label: pair('旅行', 'Travel') },
  ]
  const field = (
    kind: BrowserSettingsFieldKind,
    label: string,
    more: Partial<BrowserSettingsField> = {},
  ) => ({
    key: kind,
    kind,
    label,
    ...more,
  })
  const isNeeded = { kind: 'required', message: pair('此项必填', 'This is needed') } as const
  return [
    field('switcher', pair('每日摘要', 'Daily summary'), {
      value: true,
      description: pair('每天早上整理收藏的网页。', 'Sums up your saved pages every morning.'),
    }),
    field('dropdown', pair('主题', 'Topic'), { value: 'science', options }),
    field('text', pair('名称', 'Name'), { validationRules: [isNeeded] }),
    field('password', pair('密钥', 'Key'), { value: 'abcd' }),
    field('textarea', pair('说明', 'Instructions'), {
      placeholder: pair('希望摘要关注什么？', 'What should it look for?'),
    }),
    field('segmented', pair('长度', 'Length'), { value: 'news', options: options.slice(0, 2) }),
    field('checkbox', pair('包含图片', 'With pictures'), { value: true }),
    field('choice', pair('来源', 'Source'), { value: 'travel', options }),
    field('slider', pair('创造力', 'Creativity'), { value: 0.5 }),
    field('stepper', pair('条目数', 'Entries'), { value: 99 }),
    field('number', pair('上限', 'Limit'), { value: 3.5 }),
    field('multiChoice', pair('栏目', 'Sections'), { value: ['science'], options }),
    field('stringList', pair('网站', 'Site'), {
      value: ['a.example', 'b.example', 'a.example'],
      validationRules: [isNeeded],
    }),
  ]
}

function Form() {
  const [values, setValues] = useState<FormValues>({})
  const fields = fieldsOfEveryKind()
  const isWhole = fields.every((field) => !validationMessage(field, fieldValue(field, values)))
  const look = {
    values,
    onChanged: (key: string, value: FormValues[string]) => setValues({ ...values, [key]: value }),
  }
  return (
    <>
      <Example title="BrowserSettingsFieldGroup, SettingsFormFooter" stacked>
        <div style={column}>
          <BrowserSettingsFieldGroup {...look} section={{ title: '', fields }} showHeader showValidation />
          <SettingsFormFooter canSave={isWhole} isSaving={false} onSave={() => {}} />
        </div>
        <output data-testid="form-values">{JSON.stringify(values)}</output>
      </Example>
      <Example title="BrowserSettingsFieldGroup compact" stacked>
        <div style={column}>
          <BrowserSettingsFieldGroup
            {...look}
            section={{
              title: '',
              fields: fields.slice(0, 3).map((each) => ({ ...each, key: `small-${each.key}` })),
            }}
            compact
          />
          <SettingsFormFooter canSave isSaving onSave={() => {}} />
        </div>
      </Example>
    </>
  )
}

export const formSection: GallerySection = { name: 'form', title: 'Forms', Content: Form }
