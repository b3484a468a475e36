import { atom, useAtomValue } from 'jotai'
import { type AcquisitionSource, acquisitionSources } from '../../../../protocol/acquisition.ts'
import { CheckRow } from '../../../design/controls/CheckRow.tsx'
import { playSelectionHaptic } from '../../../design/haptics.ts'
import { currentTranslations, useTexts } from '../../../l10n/l10n.ts'
import { store } from '../../../platform/store.ts'
import { onboardingSteps } from '../../onboarding_steps.ts'
import { StepHead } from '../StepHead.tsx'
import { selectAcquisitionSource } from './acquisition_source.ts'
import styles from './source_step.module.css'

const chosenSource = atom<AcquisitionSource | undefined>(undefined)
const texts = () => currentTranslations().onboarding

onboardingSteps.add('source', {
  title: () => texts().source.title,
  Body: Sources,
  allowsBack: true,
  primary: {
    label: () => texts().common.continueLabel,
    testId: 'onboarding-source-continue',
    run() {
      const source = store.get(chosenSource)
      if (source) selectAcquisitionSource(source)
    },
  },
  secondary: { label: () => texts().source.skip, testId: 'onboarding-source-skip' },
})

function Sources() {
  const { title, options } = useTexts().onboarding.source
  const chosen = useAtomValue(chosenSource)
  const choose = (source: AcquisitionSource) => {
    playSelectionHaptic()
    store.set(chosenSource, source)
  }
  return (
    <div>
      <StepHead title={title} />
      <div className={styles.sources}>
        {(Object.keys(acquisitionSources) as AcquisitionSource[]).map((source) => (
          <div key={source} data-chosen={source === chosen}>
            <CheckRow
              label={options[source]}
              selected={source === chosen}
              data-testid={`onboarding-source-option-${source}`}
              onTap={() => choose(source)}
            />
          </div>
        ))}
      </div>
    </div>
  )
}
