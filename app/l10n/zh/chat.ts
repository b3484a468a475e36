import type { Argument } from '../forms.ts'

export const chat = {
  history: {
    renameDescription: '修改对话标题，方便下次查找。',
    conversationCount: ({ count }: { count: Argument }) => `${count} 个对话`,
    empty: '新的聊天会显示在这里。',
    done: '完成',
    edit: '编辑',
    today: '今天',
    yesterday: '昨天',
    week: '过去 7 天',
    month: '过去 30 天',
    search: '搜索会话',
    noResults: '没有找到会话',
  },
  model: {
    selectTitle: '选择模型',
    loading: '正在加载模型',
    loadFailed: ({ provider }: { provider: Argument }) => `${provider} 模型加载失败`,
    loginRequired: '登录 Vexlan 后查看模型',
    notConfigured: ({ provider }: { provider: Argument }) => `${provider} 尚未配置`,
    empty: ({ provider }: { provider: Argument }) => `${provider} 未返回模型`,
    pricePerMillion: ({
      inputPrice,
      currency,
      outputPrice,
    }: {
      currency: Argument
      inputPrice: Argument
      outputPrice: Argument
    }) => `输入 ${inputPrice} ${currency} · 输出 ${outputPrice} ${currency}/百万`,
    localModeNote: '对话直接发送给已配置的 AI 服务商，不经过 Vexlan。',
  },
  mode: {
    server: 'Vexlan 云端服务',
    local: '自定义 AI 服务',
  },
  modeBadgeServer: ({ label }: { label: Argument }) => `vexlan · ${label}`,
  stopLabel: '停止',
  privacyTitle: '使用云端对话',
  privacyFirstEnable: '对话内容会通过 Vexlan 发送给 AI 服务商，以生成回复。',
  privacyConfirm: '同意并继续',
  privacyDecline: '暂不使用',
  serverBanner: '云端对话使用 Vexlan 提供的模型；自定义 AI 服务在对应对话中使用。',
  service: {
    sectionTitle: '对话服务',
    toggle: '云端对话',
    toggleSubtitle: '使用 Vexlan 提供的模型进行对话。',
    statusReady: '服务可用',
    statusNotSignedIn: '未登录，登录后可使用云端对话',
    statusUnavailable: '云端对话暂未开放',
    privacyEntry: '云端对话隐私说明',
  },
}
