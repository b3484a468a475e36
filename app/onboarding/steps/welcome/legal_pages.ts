export function openLegalPage(_: 'user-agreement' | 'privacy-policy'): void {}
