import type { Argument } from '../forms.ts'

export const browserImport = {
  onboardingTitle: '把浏览习惯带到 Vexlan',
  onboardingDescription: '选择浏览器配置或导出文件，带上熟悉的收藏夹、浏览历史和密码。',
  chooseDataTitle: '选择要导入的数据',
  chooseDataDescription: ({ browserName }: { browserName: Argument }) => `选择从 ${browserName} 导入的数据。`,
  defaultProfile: '默认配置',
  skip: '暂时跳过',
  exportFiles: '从导出文件导入',
  fromBrowser: '从浏览器导入',
  title: '导入浏览器数据',
  description: '将收藏夹、浏览历史和密码带到 Vexlan。选择浏览器配置或导出文件。',
  source: '导入来源',
  chooseFile: '选择文件',
  chooseFolder: '选择文件夹',
  accessRequired: '选择此浏览器的数据文件夹，允许访问。',
  chooseBrowserFolder: ({ browserName }: { browserName: Argument }) =>
    `请选择文件夹选择器中显示的 ${browserName} 数据文件夹。`,
  directoryUnreadable: '此文件夹仍无法读取。请选择浏览器的数据文件夹允许访问，或使用导出文件。',
  keyUnavailable: '无法解锁此浏览器的加密数据。请允许访问 macOS 钥匙串中的 Safe Storage 密钥后重试。',
  decryptionFailed: '此浏览器的存储密钥无法解密数据。请改用导出的书签文件或密码 CSV 导入。',
  chooseOther: '选择其他来源',
  loadingSources: '正在查找导入来源…',
  bookmarks: '收藏夹',
  history: '浏览历史',
  passwords: '密码',
  noSources: '未找到导入来源',
  start: '开始导入',
  importing: '正在导入…',
  retry: '重试',
  closeSource: '请关闭来源浏览器后重试。',
  completed: ({
    bookmarkCount,
    historyCount,
    passwordCount,
  }: {
    bookmarkCount: Argument
    historyCount: Argument
    passwordCount: Argument
  }) => `新增 ${bookmarkCount} 个收藏项、${historyCount} 条历史记录和 ${passwordCount} 个密码。`,
  keepExisting: '保留已有条目、修改和删除记录。导入数据沿用 Vexlan 的存储及同步设置。',
}
