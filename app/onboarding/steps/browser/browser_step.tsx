import { EyeOff, type LucideIcon, ShieldCheck, SquareStack } from 'lucide-react'
import { currentTranslations, useTexts } from '../../../l10n/l10n.ts'
import { onboardingSteps } from '../../onboarding_steps.ts'
import { StepHead } from '../StepHead.tsx'
import { BrowserDemoCard } from './BrowserDemoCard.tsx'
import styles from './browser_step.module.css'

onboardingSteps.add('browser', {
  title: () => currentTranslations().onboarding.browser.title,
  Body: BrowserFeatures,
  allowsBack: true,
  primary: {
    label: () => currentTranslations().onboarding.common.continueLabel,
    testId: 'onboarding-browser-continue',
  },
})

function BrowserFeatures() {
  const { browser: texts } = useTexts().onboarding
  return (
    <div>
      <StepHead title={texts.title} subtitle={texts.subtitle} />
      <BrowserDemoCard />
      <ul className={styles.features}>
        <Feature
          icon={ShieldCheck}
          colour="#34a06a"
          title={texts.featureTrackersTitle}
          body={texts.featureTrackersBody}
        />
        <Feature
          icon={EyeOff}
          colour="#8b6fd8"
          title={texts.featurePrivateTitle}
          body={texts.featurePrivateBody}
        />
        <Feature
          icon={SquareStack}
          colour="#e08a3b"
          title={texts.featureTabsTitle}
          body={texts.featureTabsBody}
        />
      </ul>
    </div>
  )
}

interface FeatureProps {
  readonly icon: LucideIcon
  readonly colour: string
  readonly title: string
  readonly body: string
}

function Feature({ icon: Icon, colour, title, body }: FeatureProps) {
  return (
    <li>
      <span aria-hidden className={styles.icon} style={{ color: colour }}>
        <Icon size={20} />
      </span>
      <div>
        <strong>{title}</strong>
        <p>{body}</p>
      </div>
    </li>
  )
}
