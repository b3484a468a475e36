import { accountFlow } from './zh/account_flow.ts'
import { agentSettings } from './zh/agent_settings.ts'
import { app } from './zh/app.ts'
import { browser } from './zh/browser.ts'
import { browserImport } from './zh/browser_import.ts'
import { chat } from './zh/chat.ts'
import { contextAi } from './zh/context_ai.ts'
import { conversation } from './zh/conversation.ts'
import { dialog } from './zh/dialog.ts'
import { errors } from './zh/errors.ts'
import { featureGuides } from './zh/feature_guides.ts'
import { internalPages } from './zh/internal_pages.ts'
import { learningCollection } from './zh/learning_collection.ts'
import { learningHome } from './zh/learning_home.ts'
import { learningMap } from './zh/learning_map.ts'
import { notebookDetail } from './zh/notebook_detail.ts'
import { notebookList } from './zh/notebook_list.ts'
import { onboarding } from './zh/onboarding.ts'
import { releaseNotes } from './zh/release_notes.ts'
import { sectionStudy } from './zh/section_study.ts'
import { settings } from './zh/settings.ts'
import { settingsFields } from './zh/settings_fields.ts'
import { sixPin } from './zh/six_pin.ts'
import { storage } from './zh/storage.ts'
import { unitStudy } from './zh/unit_study.ts'

/** Every text of the interface in Simplified Chinese, the base language. */
export const zh = {
  browserImport,
  storage,
  accountFlow,
  internalPages,
  releaseNotes,
  unitStudy,
  sectionStudy,
  app,
  settings,
  settingsFields,
  agentSettings,
  chat,
  conversation,
  contextAi,
  dialog,
  browser,
  notebookList,
  learningMap,
  notebookDetail,
  sixPin,
  learningHome,
  learningCollection,
  errors,
  onboarding,
  featureGuides,
}

export type Texts = typeof zh
