/** Enough for its owner to know it again. Nothing where there is no address. */
export function maskEmail(email = ''): string | undefined {
  const at = email.indexOf('@')
  return at > 0 ? `${email.slice(0, Math.min(at, 3))}•••${email.slice(at)}` : undefined
}
