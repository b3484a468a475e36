import {
  type ModelCapability,
  type ModelCapabilityMap,
  modelCapabilities,
} from '../../../../protocol/agent_config.ts'
import { FieldFrame } from '../../../design/form/FieldFrame.tsx'
import { SettingsPickerTrigger } from '../../../design/form/SettingsPickerTrigger.tsx'
import { SettingsSection } from '../../../design/lists/SettingsSection.tsx'
import { GlassMenuButton } from '../../../design/menus/GlassMenuButton.tsx'
import { useTexts } from '../../../l10n/l10n.ts'

interface ModelCapabilityPickerProps {
  readonly capabilities: ModelCapabilityMap
  readonly onChanged: (capabilities: ModelCapabilityMap) => void
}

/** What the model can do, as far as anybody knows. */
export function ModelCapabilityPicker({ capabilities, onChanged }: ModelCapabilityPickerProps) {
  const texts = useTexts().agentSettings.modelCapabilities
  return (
    <SettingsSection header={texts.title}>
      {modelCapabilities.map((capability) => (
        <FieldFrame key={capability} label={texts[capability]} isBeside>
          <SupportMenu
            capability={capability}
            support={supportOf(capabilities, capability)}
            onChosen={(support) => onChanged(withSupport(capabilities, capability, support))}
          />
        </FieldFrame>
      ))}
    </SettingsSection>
  )
}

const capabilitySupports = ['unknown', 'supported', 'unsupported'] as const
type CapabilitySupport = (typeof capabilitySupports)[number]

function supportOf({ entries }: ModelCapabilityMap, capability: ModelCapability): CapabilitySupport {
  const entry = entries.find((each) => each.capability === capability)
  if (!entry) return 'unknown'
  return entry.isSupported ? 'supported' : 'unsupported'
}

function withSupport(
  { entries }: ModelCapabilityMap,
  capability: ModelCapability,
  support: CapabilitySupport,
): ModelCapabilityMap {
  const others = entries.filter((each) => each.capability !== capability)
  if (support === 'unknown') return { entries: others }
  return { entries: [...others, { capability, isSupported: support === 'supported' }] }
}

interface SupportMenuProps {
  readonly capability: ModelCapability
  readonly support: CapabilitySupport
  readonly onChosen: (support: CapabilitySupport) => void
}

function SupportMenu({ capability, support, onChosen }: SupportMenuProps) {
  const texts = useTexts().agentSettings.modelCapabilities
  const key = `agent-model-capability-${capability}`
  return (
    <GlassMenuButton
      buttonAnchor="bottomRight"
      menuWidth={180}
      triggerBuilder={(open) => (
        <SettingsPickerTrigger
          label={texts[support]}
          name={texts[capability]}
          onOpen={open}
          data-testid={key}
        />
      )}
      entries={capabilitySupports.map((each) => ({
        id: `${key}-${each}`,
        title: texts[each],
        rowHeight: 44,
        selected: each === support,
        onSelected: () => onChosen(each),
      }))}
    />
  )
}
