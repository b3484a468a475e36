import { useAtomValue } from 'jotai'
import { currentTranslations, pair, useTexts } from '../../../l10n/l10n.ts'
import { desktopLayoutProvider } from '../../../webview/user_agent/user_agent.ts'
import { onboardingSteps } from '../../onboarding_steps.ts'
import { StepHead } from '../StepHead.tsx'
import styles from './gestures_step.module.css'
import { TabStackPicture } from './TabStackPicture.tsx'

const texts = () => currentTranslations().onboarding

onboardingSteps.add('gestures', {
  title: () => texts().gestures.title,
  Body: Gestures,
  allowsBack: true,
  primary: { label: () => texts().common.getStarted, testId: 'onboarding-gesture-complete' },
  swipeHint: { title: () => texts().gestures.returnTitle, body: () => texts().gestures.returnBody },
})

function Gestures() {
  const { gestures } = useTexts().onboarding
  const isDesktop = useAtomValue(desktopLayoutProvider)
  // There is no bar to swipe from.
  const onDesktop = pair(
    '在标签总览中切换、整理打开的页面。',
    'Switch between and organize your open pages in the tab overview.',
  )
  return (
    <div className={styles.gestures} data-has-hint={!isDesktop}>
      <StepHead title={gestures.title} subtitle={isDesktop ? onDesktop : gestures.subtitle} />
      <TabStackPicture isDesktop={isDesktop} />
    </div>
  )
}
