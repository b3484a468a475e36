/** What the browser's fields and the account service both check. */

export const shortestPassword = 8
export const longestPassword = 1024

const longestEmail = 320

export function isEmailAddress(text: string): boolean {
  return text.length <= longestEmail && /^[^@\s]+@[^@\s]+\.[^@\s]+$/.test(text)
}

export function isEmailCode(text: string): boolean {
  return /^\d{6}$/.test(text)
}
