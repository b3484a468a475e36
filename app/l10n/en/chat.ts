import type { Argument } from '../forms.ts'
import type { Texts } from '../zh.ts'

export const chat: Texts['chat'] = {
  history: {
    renameDescription: 'Give this conversation a name that is easy to find.',
    conversationCount: ({ count }: { count: Argument }) => `Chats: ${count}`,
    empty: 'Your conversations will appear here.',
    done: 'Done',
    edit: 'Edit',
    today: 'Today',
    yesterday: 'Yesterday',
    week: 'Previous 7 Days',
    month: 'Previous 30 Days',
    search: 'Search conversations',
    noResults: 'No conversations found',
  },
  model: {
    selectTitle: 'Select Model',
    loading: 'Loading models',
    loadFailed: ({ provider }: { provider: Argument }) => `Failed to load ${provider} models`,
    loginRequired: 'Sign in to Vexlan to view models',
    notConfigured: ({ provider }: { provider: Argument }) => `${provider} is not configured`,
    empty: ({ provider }: { provider: Argument }) => `${provider} returned no models`,
    pricePerMillion: ({
      inputPrice,
      currency,
      outputPrice,
    }: {
      currency: Argument
      inputPrice: Argument
      outputPrice: Argument
    }) => `Input ${inputPrice} ${currency} · Output ${outputPrice} ${currency}/M`,
    localModeNote:
      'Conversations are sent directly to your configured AI provider without passing through Vexlan.',
  },
  mode: {
    server: 'Vexlan cloud service',
    local: 'Custom AI service',
  },
  modeBadgeServer: ({ label }: { label: Argument }) => `vexlan · ${label}`,
  stopLabel: 'Stop',
  privacyTitle: 'Cloud Chat',
  privacyFirstEnable: 'Conversation content is sent through Vexlan to the AI provider to generate replies.',
  privacyConfirm: 'Agree & Continue',
  privacyDecline: 'Not Now',
  serverBanner:
    'Cloud conversations use models provided by Vexlan. Custom AI services are used in their own conversations.',
  service: {
    sectionTitle: 'Chat Service',
    toggle: 'Cloud Chat',
    toggleSubtitle: 'Chat with the models provided by Vexlan.',
    statusReady: 'Service available',
    statusNotSignedIn: 'Sign in to use cloud chat',
    statusUnavailable: 'Cloud chat is not available yet',
    privacyEntry: 'Cloud Chat Privacy',
  },
}
