import { useAtomValue } from 'jotai'
import { RotateCw } from 'lucide-react'
import { memo, useState } from 'react'
import type { DiscoveredModel } from '../../../../protocol/agent_config.ts'
import { GlassActionButton } from '../../../design/buttons/GlassActionButton.tsx'
import { GlassSearchField } from '../../../design/controls/GlassSearchField.tsx'
import { GroupedRowsCard } from '../../../design/pieces/cards.tsx'
import { useTexts } from '../../../l10n/l10n.ts'
import { ModelSpecSummary } from '../models/ModelSpecSummary.tsx'
import { isForChat, modelLabel } from '../models/model_config.ts'
import styles from './ModelChoice.module.css'
import type { ModelSelection } from './model_selection.ts'

interface ModelChoiceProps {
  readonly models: readonly DiscoveredModel[]
  readonly selection: ModelSelection
  readonly onRefresh: (() => void) | undefined
}

export function ModelChoice({ models, selection, onRefresh }: ModelChoiceProps) {
  const texts = useTexts().agentSettings.connectionWizard
  const [query, setQuery] = useState('')
  const selected = new Set(useAtomValue(selection.models).map(({ providerModel }) => providerModel))
  const found = searchModels(models, query)
  return (
    <div className={styles.choice}>
      <GlassSearchField
        placeholder={texts.search}
        value={query}
        onChanged={setQuery}
        inputKey="agent-provider-model-search"
        clearKey="agent-provider-model-search-clear"
      />
      <header className={styles.head}>
        <h2>{texts.availableModels({ count: found.length })}</h2>
        {onRefresh && (
          <GlassActionButton
            icon={RotateCw}
            iconSize={14}
            label={texts.refreshModels}
            height={32}
            background="transparent"
            onPressed={onRefresh}
            data-testid="agent-provider-discovery-refresh"
          />
        )}
      </header>
      {found.length > 0 ? (
        <GroupedRowsCard className={styles.list ?? ''} data-testid="agent-provider-model-list">
          {found.map((model) => (
            <ModelRow
              key={model.id}
              model={model}
              isSelected={selected.has(model.id)}
              onToggled={selection.toggle}
            />
          ))}
        </GroupedRowsCard>
      ) : (
        <p role="status" className={styles.nothing}>
          {texts.noSearchResults}
        </p>
      )}
    </div>
  )
}

function searchModels(models: readonly DiscoveredModel[], query: string): readonly DiscoveredModel[] {
  const searched = query.trim().toLowerCase()
  return models.filter(({ id, displayName }) => `${id} ${displayName}`.toLowerCase().includes(searched))
}

interface ModelRowProps {
  readonly model: DiscoveredModel
  readonly isSelected: boolean
  readonly onToggled: (model: DiscoveredModel, isSelected: boolean) => void
}

/** Some providers have hundreds. */
const ModelRow = memo(function ModelRow({ model, isSelected, onToggled }: ModelRowProps) {
  const texts = useTexts().agentSettings.connectionWizard
  const canChoose = isForChat(model)
  return (
    <label className={styles.row} data-testid={`agent-provider-model-${model.id}`}>
      <input
        type="checkbox"
        checked={isSelected}
        disabled={!canChoose}
        onChange={(event) => onToggled(model, event.target.checked)}
      />
      <span className={styles.texts}>
        <span className={styles.name}>{modelLabel(model)}</span>
        {canChoose ? (
          <ModelSpecSummary model={model} />
        ) : (
          <span className={styles.reason}>{texts.unsupportedModel}</span>
        )}
      </span>
    </label>
  )
})
