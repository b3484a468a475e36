export const syncPin = {
  setupFirstTitle: '设置 6 位数字密码',
  setupFirstSubtitle: '在其他设备开启云同步时，也需要输入这个密码。请牢记。',
  setupConfirmTitle: '再次输入同步密码',
  setupConfirmSubtitle: '再次输入刚才设置的 6 位数字密码。',
  mismatchError: '两次输入的密码不一致，请重新设置。',
  unlockFirstTitle: '解锁同步空间',
  unlockFirstSubtitle: '输入 6 位端到端安全密码',
  forgotPin: '忘记同步密码？',
  forgotPinHelp:
    '同步密码用于解密云端数据，与账号登录密码不同，无法通过邮箱找回。\n\n请使用最初设置的 6 位数字密码。记起密码前，仍可使用本机功能，已有的本机数据会保留。修改同步密码也需要原密码。',
}
