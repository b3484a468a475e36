import { bool, enumeration, list, optional, printedRecord, text, type ValueOf } from '../wire/wire.ts'

/** Rules in the form that content blockers for Safari are written in. */
export const ContentBlockerActionKind = enumeration('ContentBlockerActionKind', [
  'block',
  'block-cookies',
  'css-display-none',
  'ignore-previous-rules',
  'make-https',
])
export type ContentBlockerActionKind = ValueOf<typeof ContentBlockerActionKind>

export const ContentBlockerResourceKind = enumeration('ContentBlockerResourceKind', [
  'document',
  'font',
  'image',
  'media',
  'raw',
  'script',
  'style-sheet',
  'svg-document',
])
export type ContentBlockerResourceKind = ValueOf<typeof ContentBlockerResourceKind>

export const ContentBlockerLoadKind = enumeration('ContentBlockerLoadKind', ['first-party', 'third-party'])
export type ContentBlockerLoadKind = ValueOf<typeof ContentBlockerLoadKind>

export const ContentBlockerFrameKind = enumeration('ContentBlockerFrameKind', ['child-frame', 'top-frame'])
export type ContentBlockerFrameKind = ValueOf<typeof ContentBlockerFrameKind>

export const ContentBlockerTrigger = printedRecord('ContentBlockerTrigger', {
  urlFilter: text,
  ifFrameUrl: list(text),
  urlFilterIsCaseSensitive: bool,
  resourceType: list(ContentBlockerResourceKind),
  ifDomain: list(text),
  unlessDomain: list(text),
  loadType: list(ContentBlockerLoadKind),
  ifTopUrl: list(text),
  unlessTopUrl: list(text),
  loadContext: list(ContentBlockerFrameKind),
})
export type ContentBlockerTrigger = ValueOf<typeof ContentBlockerTrigger>

export const ContentBlockerAction = printedRecord('ContentBlockerAction', {
  type: ContentBlockerActionKind,
  /** For `css-display-none`: what is hidden. */
  selector: optional(text),
})
export type ContentBlockerAction = ValueOf<typeof ContentBlockerAction>

export const ContentBlocker = printedRecord('ContentBlocker', {
  trigger: ContentBlockerTrigger,
  action: ContentBlockerAction,
})
export type ContentBlocker = ValueOf<typeof ContentBlocker>
