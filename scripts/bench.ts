import { accountBenches } from '../benches/account.ts'
import { adaptationBenches } from '../benches/adaptation.ts'
import { agentControlBenches } from '../benches/agent_control.ts'
import { agentPageBenches } from '../benches/agent_pages.ts'
import { agentTaskBenches } from '../benches/agent_tasks.ts'
import { aiBenches } from '../benches/ai.ts'
import { besideEngineBenches } from '../benches/beside_engine.ts'
import { chatBenches } from '../benches/chat.ts'
import { coreBenches } from '../benches/core.ts'
import { downloadScreenBenches } from '../benches/download_screens.ts'
import { downloadBenches } from '../benches/downloads.ts'
import { extensionPopupBenches } from '../benches/extension_popups.ts'
import { extensionBenches } from '../benches/extensions.ts'
import { findBenches } from '../benches/find.ts'
import { killBenches } from '../benches/kills.ts'
import { learningBenches } from '../benches/learning.ts'
import { learningHomeBenches } from '../benches/learning_home.ts'
import { learningServiceBenches } from '../benches/learning_service.ts'
import { leftBehindBenches } from '../benches/left_behind.ts'
import { lessonBenches } from '../benches/lessons.ts'
import { menuBenches } from '../benches/menus.ts'
import { omniboxBenches } from '../benches/omnibox.ts'
import { overlayBenches } from '../benches/overlays.ts'
import { overviewBenches } from '../benches/overview.ts'
import { pageBenches } from '../benches/pages.ts'
import { pdfBenches } from '../benches/pdf.ts'
import { protectionBenches } from '../benches/protection.ts'
import { readerBenches } from '../benches/reader.ts'
import { savedPageBenches } from '../benches/saved_page.ts'
import { sceneBenches } from '../benches/scene.ts'
import { sectionStudyBenches } from '../benches/section_study.ts'
import { settingsBenches } from '../benches/settings.ts'
import { startBenches } from '../benches/start.ts'
import { startPageBenches } from '../benches/start_page.ts'
import { syncBenches } from '../benches/sync.ts'
import { tabBenches } from '../benches/tabs.ts'
import { telemetryBenches } from '../benches/telemetry.ts'
import { translationBenches } from '../benches/translation.ts'
import { userscriptBenches } from '../benches/userscripts.ts'
import { buildWindowIfChanged } from './build.ts'
import { buildProgramIfChanged } from './program.ts'

/** Figures of speed with their medians. Words given run only the benches that have one of them in their name. */
await buildWindowIfChanged()
await buildProgramIfChanged()
process.env.VEXLAN_SKIPS_INTRODUCTIONS = 'yes'
const chosen = process.argv.slice(2)
for (const { name, unit, aim, isOnRequest, run } of [
  ...startBenches,
  ...besideEngineBenches,
  ...tabBenches,
  ...coreBenches,
  ...overlayBenches,
  ...omniboxBenches,
  ...menuBenches,
  ...sceneBenches,
  ...overviewBenches,
  ...pageBenches,
  ...pdfBenches,
  ...protectionBenches,
  ...settingsBenches,
  ...savedPageBenches,
  ...readerBenches,
  ...extensionBenches,
  ...findBenches,
  ...translationBenches,
  ...userscriptBenches,
  ...extensionPopupBenches,
  ...startPageBenches,
  ...downloadBenches,
  ...downloadScreenBenches,
  ...aiBenches,
  ...agentTaskBenches,
  ...agentPageBenches,
  ...agentControlBenches,
  ...chatBenches,
  ...adaptationBenches,
  ...killBenches,
  ...leftBehindBenches,
  ...telemetryBenches,
  ...accountBenches,
  ...syncBenches,
  ...learningBenches,
  ...learningServiceBenches,
  ...lessonBenches,
  ...learningHomeBenches,
  ...sectionStudyBenches,
]) {
  const isChosen = chosen.length === 0 ? !isOnRequest : chosen.some((part) => name.includes(part))
  if (!isChosen) continue
  const runs = await run()
  const median = [...runs].sort((a, b) => a - b)[Math.floor(runs.length / 2)] as number
  const figures = runs.map((figure) => figure.toFixed(1)).join(', ')
  console.log(`${name}: ${median.toFixed(1)} ${unit} (aim: ${aim}; runs: ${figures})`)
}
process.exit(0)
