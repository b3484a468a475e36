import { ProviderProtocol } from '../../../../protocol/agent_config.ts'
import { SettingsPickerTrigger } from '../../../design/form/SettingsPickerTrigger.tsx'
import { GlassMenuButton } from '../../../design/menus/GlassMenuButton.tsx'
import { useTexts } from '../../../l10n/l10n.ts'
import { protocolLabels } from './provider_templates.ts'

interface ProtocolMenuProps {
  readonly protocol: ProviderProtocol
  readonly isDisabled: boolean
  readonly onChosen: (protocol: ProviderProtocol) => void
}

export function ProtocolMenu({ protocol, isDisabled, onChosen }: ProtocolMenuProps) {
  const name = useTexts().agentSettings.fields.apiFormat
  return (
    <GlassMenuButton
      buttonAnchor="bottomRight"
      menuWidth={280}
      triggerBuilder={(open) => (
        <SettingsPickerTrigger
          label={protocolLabels[protocol]}
          name={name}
          onOpen={isDisabled ? () => {} : open}
          data-testid="agent-provider-protocol"
        />
      )}
      entries={ProviderProtocol.members.map((member) => ({
        id: `agent-provider-protocol-${member}`,
        title: protocolLabels[member],
        selected: member === protocol,
        onSelected: () => onChosen(member),
      }))}
    />
  )
}
