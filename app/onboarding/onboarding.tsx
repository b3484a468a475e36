/** The first run: the tab `vexlan://onboarding` with its steps, and what waits until the person has agreed. */
import { tabGesturePolicies } from '../browser/chrome/tab_gesture_policy.ts'
import { ownPages } from '../browser/tabs/OwnPage.tsx'
import { desktopLayoutProvider } from '../webview/user_agent/user_agent.ts'
import { OnboardingPage } from './OnboardingPage.tsx'
import { isAtLastStep, onboardingProgressProvider } from './onboarding_progress.ts'
import './steps/browser/browser_step.tsx'
import './steps/gestures/gestures_step.tsx'
import './steps/source/source_step.tsx'
import './steps/welcome/welcome_step.tsx'

ownPages.add('onboarding', OnboardingPage)

const closed = { hasBars: false, hasNeighbours: false }
/** The bar comes with the last step: a swipe up from it leads out. */
const leadsOut = { hasBars: true, hasNeighbours: false }

tabGesturePolicies.add('onboarding', (get, tabId) => {
  const isLast = isAtLastStep(get(onboardingProgressProvider(tabId)))
  return isLast && !get(desktopLayoutProvider) ? leadsOut : closed
})
