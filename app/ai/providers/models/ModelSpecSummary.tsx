import type { AgentModelConfig, DiscoveredModel } from '../../../../protocol/agent_config.ts'
import { useTexts } from '../../../l10n/l10n.ts'
import styles from './ModelSpecSummary.module.css'
import { summarizeModel } from './model_summary.ts'

interface ModelSpecSummaryProps {
  readonly model: DiscoveredModel
  /** As the person has configured it. */
  readonly config?: AgentModelConfig
}

/** What is known of a model, below its name. */
export function ModelSpecSummary({ model, config }: ModelSpecSummaryProps) {
  const texts = useTexts().agentSettings
  const { names, capabilities, measures } = summarizeModel(model, config, texts.modelDetails)
  const line = (text: string) => <span key={text}>{text}</span>
  return (
    <span className={styles.summary}>
      {names.map(line)}
      {capabilities.length > 0 && (
        <span className={styles.chips}>
          {capabilities.map((capability) => (
            <span key={capability}>{texts.modelCapabilities[capability]}</span>
          ))}
        </span>
      )}
      {measures.map(line)}
      {names.length + capabilities.length + measures.length === 0 && line(texts.modelDetails.unavailable)}
    </span>
  )
}
