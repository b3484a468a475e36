import type { Argument } from '../../forms.ts'
import type { Texts } from '../../zh.ts'

export const auth: Texts['browser']['auth'] = {
  validation: {
    emailAndPasswordRequired: 'Email and password are required.',
    passwordMismatch: 'Passwords do not match.',
  },
  unknownError: 'Unknown error',
  loginFailed: 'Sign In Failed',
  registerFailed: 'Registration Failed',
  ok: 'OK',
  processing: 'Please wait...',
  login: {
    title: 'Welcome Back',
    subtitle: 'Sign in to sync your tabs, bookmarks, and learning progress.',
    submit: 'Sign In',
    noAccount: "Don't have an account? ",
    registerNow: 'Sign Up',
  },
  register: {
    title: 'Create Account',
    subtitle: 'Create an account to sync your tabs and bookmarks.',
    submit: 'Sign Up',
    hasAccount: 'Already have an account? ',
    backToLogin: 'Sign In',
  },
  fields: {
    username: 'Username',
    email: 'Email',
    password: 'Password',
    confirmPassword: 'Confirm Password',
  },
  external: {
    sectionTitle: 'Other sign-in options',
    wechatSignIn: 'Sign in with WeChat',
    primaryTitle: 'Sign in to Vexlan',
    primarySubtitle: 'Choose a sign-in method to sync your tabs and bookmarks.',
    primaryLoading: 'Preparing sign-in...',
    otherMethods: 'Other sign-in options',
    huaweiBoundPhone: 'Phone number linked to your HUAWEI ID',
    agreement: 'I have read and agree to the',
    agreementRequired: 'Read and agree to the sign-in agreements first.',
    userAgreement: 'User Agreement',
    privacyPolicy: 'Privacy Policy',
    agreementConjunction: ' and ',
    agreementSuffix: '.',
    huaweiAgreement: 'HUAWEI ID Authentication Agreement',
    systemAccountSignedOut: 'No system account is signed in. Sign in in system settings and try again.',
    unavailable: 'This sign-in method is currently unavailable.',
    associationRequired: 'This account must be linked before signing in.',
    associationTitle: 'Link Your Existing Account',
    associationSubtitle:
      'The phone number linked to this HUAWEI ID already matches a Vexlan account. Sign in to that account to finish linking.',
    associationSubmit: 'Sign In and Link',
    associationCancel: 'Cancel',
    associationRejected:
      'The email or password is incorrect, or the link request has expired. Check your details or restart HUAWEI ID sign-in.',
    failed: 'Sign-in failed. Please try again.',
    diagnosticCode: ({ code }: { code: Argument }) => `Diagnostic code: ${code}`,
  },
}
