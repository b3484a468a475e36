import type { Argument } from '../forms.ts'

export const onboarding = {
  gestures: {
    title: '所有页面，一划就到',
    subtitle: '在标签总览中切换、整理打开的页面。现在试试从地址栏向上划。',
    returnTitle: '向上划，开始浏览',
    returnBody: '从下方地址栏向上划，退出引导并返回标签总览。',
  },
  common: {
    back: '返回',
    continueLabel: '继续',
    getStarted: '开始使用',
  },
  welcome: {
    title: '欢迎使用 Vexlan',
    subtitle: '浏览网页、保存内容，让 AI 帮你整理和学习。',
    accept: '同意并继续',
    decline: '拒绝',
    agreementPrefix: '点击“同意并继续”即表示你已同意',
    userAgreement: '《Vexlan 用户协议》',
    agreementConjunction: '和',
    privacyPolicy: '《Vexlan 隐私政策》',
    agreementSuffix: '。',
  },
  browser: {
    title: '方便地浏览和整理网页',
    subtitle: '管理打开的网页，收藏喜欢的内容，按需开启隐私保护。',
    trackersBlocked: ({ count }: { count: Argument }) => `拦截效果示例：${count} 次`,
    featureTrackersTitle: '智能防跟踪',
    featureTrackersBody: '减少网站跟踪，支持的设备可在设置中开启或关闭',
    featurePrivateTitle: '无痕浏览体验',
    featurePrivateBody: '关闭无痕标签页后，不保留浏览和搜索记录',
    featureTabsTitle: '高效标签与收藏',
    featureTabsBody: '滑动切换网页，把想再看的内容存入书签',
  },
  source: {
    title: '你是从哪里了解到我们的？',
    skip: '暂不透露',
    options: {
      douyin: '抖音',
      xiaohongshu: '小红书',
      bilibili: 'B站',
      friendReferral: '朋友推荐',
      officialWebsite: '官网',
    },
  },
  login: {
    title: '登录 Vexlan 账号',
    subtitle: '登录后可开启加密云同步，在其他设备继续浏览。',
    signInOrRegister: '登录',
    later: '暂时跳过',
  },
}
