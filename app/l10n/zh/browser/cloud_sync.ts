import type { Argument } from '../../forms.ts'

export const cloudSync = {
  deviceOperationFailed: '暂时无法更新设备，请稍后重试。',
  localDeviceName: '本机设备名称',
  syncedDevices: '已同步设备',
  thisDevice: '本机',
  automaticDeviceName: '使用系统名称',
  removeDevice: '移除设备',
  removeDeviceTitle: ({ name }: { name: string }) => `移除“${name}”？`,
  removeDeviceMessage: '该设备会退出登录并停止同步，它上面的数据会保留。',
  renameDevice: '修改设备名称',
  title: '云同步',
  multiDeviceNeutralHint: '支持多端移动设备加密同步，桌面版即将推出 · 前往官网了解更多',
  multiDeviceExplicitHint: '已支持 iOS、HarmonyOS 与 Android 跨端同步，桌面版即将推出 · 前往官网',
  storageUsed: '云端存储空间',
  storageUnavailable: '暂时无法获取',
  storageLoading: '正在获取…',
  domains: {
    bookmarks: '书签',
    settings: '设置',
    passwords: '密码',
    history: '浏览历史',
    tabs: '标签页',
    extensions: '扩展与脚本',
    aiThreads: 'AI 对话',
    aiImages: 'AI 对话图片',
    disableTitle: ({ name }: { name: Argument }) => `关闭${name}同步`,
    disableDetail: '选择如何处理该分项的云端数据。本机数据继续可用。',
    basicGroup: '基础浏览数据',
    advancedGroup: '进阶与 AI 数据',
    disabledUsage: ({ size }: { size: Argument }) => `已停用 · 云端存量 ${size}`,
    clearAction: '清理云端',
    clearTitle: ({ name }: { name: Argument }) => `清理${name}的云端数据`,
    clearCloudDataWithSize: ({ size }: { size: Argument }) => `关闭同步并清理 ${size} 云端数据`,
    keepCloudData: '关闭同步并留存云端数据',
    clearCloudData: '清除云端数据',
  },
  errors: {
    completePinFlow: ({ flow }: { flow: Argument }) => `需要先完成同步 PIN ${flow}。`,
    signInToEnable: '请先登录账号后再开启云同步。',
    signInToSetupVault: '请先登录账号，再设置同步密码。',
    signInToUnlockVault: '请先登录账号，再输入同步密码。',
    signInToChangeVault: '请先登录账号，再修改同步密码。',
    runnerUnavailable: '云同步暂时不可用，请稍后重试。',
    pinMustBeSixDigits: '同步密码必须是 6 位数字。',
    signInAndEnableBeforeChangePin: '请先登录并开启云同步，再修改同步密码。',
    enableBeforeChangePin: '请先开启云同步，再修改同步密码。',
    signInToSync: '请先登录账号后再同步。',
  },
  status: {
    syncingProgress: ({ percent }: { percent: Argument }) => `正在同步 · 约 ${percent}%`,
    off: '关闭',
    signedOut: '未登录',
    pendingUnlock: '待解锁',
    settingUp: '设置中',
    syncing: '同步中',
    synced: '已同步',
    failed: '失败',
  },
  description: {
    checkingVault: '正在检查同步密码。',
    noPin: '首次开启云同步需要设置 6 位数字密码。',
    lastSyncedAt: ({ time }: { time: Argument }) => `上次同步 ${time}`,
    signedOut: '登录账号后可开启端到端加密云同步。',
    off: '开启后，书签、标签页和浏览历史可在设备间同步。',
    pendingUnlock: '请输入 6 位同步密码，继续同步。',
    settingUp: '正在准备云同步。',
    syncing: '正在同步浏览数据。',
    synced: '浏览数据已同步。',
    failed: '同步失败，请重试。',
  },
  progress: {
    pushingBatches: ({
      completed,
      total,
      percent,
    }: {
      completed: Argument
      percent: Argument
      total: Argument
    }) => `正在上传 ${completed}/${total}（${percent}%）。`,
    uploadingFrames: ({
      completed,
      total,
      percent,
    }: {
      completed: Argument
      percent: Argument
      total: Argument
    }) => `正在上传加密帧 ${completed}/${total} · 整体约 ${percent}%。`,
    pulling: '正在接收并合并其他设备的更新。',
    checkpointing: '正在整理云端同步数据。',
    finalizing: '正在整理同步数据。',
    preparing: '正在准备同步进度。',
  },
  pinFlow: {
    setup: '设置',
    unlock: '解锁',
  },
  autoSyncInterval: {
    title: '自动同步间隔',
    minutes: ({ minutes }: { minutes: Argument }) => `${minutes} 分钟`,
  },
}
