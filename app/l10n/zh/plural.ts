import { pluralOf } from '../forms.ts'

export const plural = pluralOf('zh')
