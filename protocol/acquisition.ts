import { CoreFault } from './faults.ts'
import {
  bool,
  enumeration,
  handle,
  newHandle,
  operation,
  optional,
  record,
  text,
  type ValueOf,
} from './wire/wire.ts'

/** Where the person says they have heard of the browser, with the text that stands for it. */
export const acquisitionSources = {
  douyin: 'douyin',
  xiaohongshu: 'xiaohongshu',
  bilibili: 'bilibili',
  friendReferral: 'friend_referral',
  officialWebsite: 'official_website',
} as const
export type AcquisitionSource = keyof typeof acquisitionSources

export const AcquisitionAction = enumeration('ActivityAcquisitionAction', [
  'load',
  'select',
  'markReported',
  'markBound',
  'clear',
])
export type AcquisitionAction = ValueOf<typeof AcquisitionAction>

export const InstallationAcquisitionState = record('InstallationAcquisitionState', {
  installationId: text,
  selectedSource: optional(text),
  reported: bool,
  /** To an account. */
  bound: bool,
})
export type InstallationAcquisitionState = ValueOf<typeof InstallationAcquisitionState>

export const openInstallationIdentity = operation(319, 'installationIdentity.open', {
  takes: { directory: text },
  gives: newHandle('InstallationIdentity'),
  fails: CoreFault,
})
export const runAcquisitionAction = operation(318, 'installationIdentity.run', {
  takes: {
    store: handle('InstallationIdentity'),
    storedFile: optional(text),
    action: AcquisitionAction,
    source: optional(text),
  },
  gives: InstallationAcquisitionState,
  fails: CoreFault,
})
