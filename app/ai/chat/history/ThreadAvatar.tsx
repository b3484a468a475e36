import { LetterAvatar } from '../../../design/pieces/LetterAvatar.tsx'

/** The first letter of a chat's title. */
export function ThreadAvatar({ title, size = 48 }: { readonly title: string; readonly size?: number }) {
  const [letter = '?'] = title.trim().replace(/^The /, '')
  return <LetterAvatar letters={letter.toUpperCase()} size={size} />
}
