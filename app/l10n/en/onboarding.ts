import type { Argument } from '../forms.ts'
import type { Texts } from '../zh.ts'

export const onboarding: Texts['onboarding'] = {
  gestures: {
    title: 'Every tab, one swipe away',
    subtitle:
      'Switch between and organize your open pages in the tab overview. Try swiping up from the address bar.',
    returnTitle: 'Swipe up to start browsing',
    returnBody: 'Swipe up from the address bar to leave the introduction and return to your tabs.',
  },
  common: {
    back: 'Back',
    continueLabel: 'Continue',
    getStarted: 'Get Started',
  },
  welcome: {
    title: 'Welcome to Vexlan',
    subtitle: 'Browse, save content, and let AI help you organize and study it.',
    accept: 'Agree and continue',
    decline: 'Decline',
    agreementPrefix: 'By selecting “Agree and continue”, you agree to our ',
    userAgreement: 'Vexlan User Agreement',
    agreementConjunction: ' and ',
    privacyPolicy: 'Vexlan Privacy Policy',
    agreementSuffix: '.',
  },
  browser: {
    title: 'Browse and organize webpages',
    subtitle: 'Manage open pages, save favorites and choose your privacy settings.',
    trackersBlocked: ({ count }: { count: Argument }) => `Blocking example: ${count} events`,
    featureTrackersTitle: 'Intelligent tracking protection',
    featureTrackersBody: 'Reduce website tracking; enable or disable it in Settings on supported devices',
    featurePrivateTitle: 'Private windows',
    featurePrivateBody: 'Browsing and search history is not kept after private tabs are closed',
    featureTabsTitle: 'Tabs & bookmarks',
    featureTabsBody: 'Swipe between pages and bookmark content to revisit',
  },
  source: {
    title: 'How did you hear about us?',
    skip: 'Prefer not to say',
    options: {
      douyin: 'Douyin',
      xiaohongshu: 'Xiaohongshu (RED)',
      bilibili: 'Bilibili',
      friendReferral: 'From a friend',
      officialWebsite: 'Official website',
    },
  },
  login: {
    title: 'Sign in to Vexlan',
    subtitle: 'Sign in to enable encrypted cloud sync and continue browsing on other devices.',
    signInOrRegister: 'Sign In',
    later: 'Skip for Now',
  },
}
