/** The first run: the tab `vexlan://onboarding` with its steps, and what waits until the person has agreed. */
import { tabPresentations } from '../browser/reader/presentation/presentation.ts'
import { ownPages } from '../browser/tabs/OwnPage.tsx'
import { desktopLayoutProvider } from '../webview/user_agent/user_agent.ts'
import { OnboardingPage } from './OnboardingPage.tsx'
import { isAtLastStep, onboardingProgressProvider } from './onboarding_progress.ts'
import './steps/browser/browser_step.tsx'
import './steps/gestures/gestures_step.tsx'
import './steps/login/login_step.tsx'
import './steps/source/report_source.ts'
import './steps/source/source_step.tsx'
import './steps/welcome/welcome_step.tsx'

ownPages.add('onboarding', OnboardingPage)

const closed = { hasBars: false, hasNeighbours: false }
/** The bar comes with the last step: a swipe up from it leads out. */
const leadsOut = { hasBars: true, hasNeighbours: false }

tabPresentations.add('onboarding', (get, { tab }) => {
  const isLast = isAtLastStep(get(onboardingProgressProvider(tab.id)))
  return { gestures: isLast && !get(desktopLayoutProvider) ? leadsOut : closed }
})
