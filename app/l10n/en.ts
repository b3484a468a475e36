import { accountFlow } from './en/account_flow.ts'
import { agentSettings } from './en/agent_settings.ts'
import { app } from './en/app.ts'
import { browser } from './en/browser.ts'
import { browserImport } from './en/browser_import.ts'
import { chat } from './en/chat.ts'
import { contextAi } from './en/context_ai.ts'
import { conversation } from './en/conversation.ts'
import { dialog } from './en/dialog.ts'
import { errors } from './en/errors.ts'
import { featureGuides } from './en/feature_guides.ts'
import { internalPages } from './en/internal_pages.ts'
import { learningCollection } from './en/learning_collection.ts'
import { learningHome } from './en/learning_home.ts'
import { learningMap } from './en/learning_map.ts'
import { notebookDetail } from './en/notebook_detail.ts'
import { notebookList } from './en/notebook_list.ts'
import { onboarding } from './en/onboarding.ts'
import { releaseNotes } from './en/release_notes.ts'
import { sectionStudy } from './en/section_study.ts'
import { settings } from './en/settings.ts'
import { settingsFields } from './en/settings_fields.ts'
import { sixPin } from './en/six_pin.ts'
import { storage } from './en/storage.ts'
import { unitStudy } from './en/unit_study.ts'
import type { Texts } from './zh.ts'

/** The same texts in English. Loaded when English is first needed. */
export const en: Texts = {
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
