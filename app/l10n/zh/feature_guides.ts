export const featureGuides = {
  chatProviderSetup: {
    title: '添加 AI 服务商',
    description: '打开模型菜单，选择“添加服务商”，按步骤填写连接信息并选择模型。',
  },
  common: {
    kContinue: '继续',
    later: '以后',
  },
  browserMenu: {
    title: '打开选项菜单',
    description: '点这里的“…”可以分享页面、保存书签、查看下载或进入设置。',
  },
  quickQa: {
    title: '快问快答',
    description: '浏览网页时有疑问，可以点这里向 AI 提问，也可以双指下滑打开对话。',
  },
  browserGestures: {
    title: '用手势浏览',
    description:
      '在下方地址栏左右滑动，可以切换相邻标签页；向上滑动，可以返回标签总览，查看和选择打开的页面。',
  },
}
