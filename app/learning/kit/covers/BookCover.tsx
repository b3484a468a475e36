import { type CSSProperties, memo, useId } from 'react'
import { lettersOf } from '../../../l10n/letters.ts'
import { splitIntoWords } from '../../../l10n/word_breaks.ts'
import styles from './BookCover.module.css'
import { drawCover } from './cover_drawing.ts'
import { type CoverStyle, coverPalette, coverStyleFor, disciplineCode } from './cover_styles.ts'

interface BookCoverArtProps {
  /** The slug of a book, or the id of a notebook that was made from none. */
  readonly coverKey: string
  readonly title: string
  readonly subtitle?: string | undefined
  readonly discipline?: string | undefined
  readonly edition?: number | undefined
  readonly width: number
  readonly height: number
}

/** The cover as a thing: with corners and a shadow. */
export function BookCover({ radius, ...art }: BookCoverArtProps & { readonly radius: number }) {
  const { width, height } = art
  return (
    <div className={styles.book} style={{ width, height, borderRadius: radius }}>
      <BookCoverArt {...art} />
    </div>
  )
}

/** A generated cover, for books and notebooks have no picture. It says nothing that isn't written beside it. */
export function BookCoverArt({
  coverKey,
  title,
  subtitle = '',
  discipline = '',
  edition = 1,
  width,
  height,
}: BookCoverArtProps) {
  const style = coverStyleFor({ coverKey, discipline })
  const size = width <= 56 ? 'tiny' : width < 100 ? 'small' : width < 160 ? 'medium' : 'large'
  // On a smaller one three lines of the title need the room.
  const hasDetails = width >= 130
  const words = size === 'tiny' ? [firstLetter(title)] : splitIntoWords(title)
  return (
    <div
      aria-hidden
      className={styles.art}
      data-size={size}
      data-layout={style.layout}
      data-material={style.material}
      style={
        { '--cloth': coverPalette[style.palette], '--longest-word': longestWord(words) } as CSSProperties
      }
    >
      <CoverPattern {...style} {...{ width, height }} />
      <span className={styles.spine} />
      <div className={styles.words}>
        {hasDetails && subtitle && <span className={styles.subtitle}>{subtitle}</span>}
        <span className={styles.title}>{words.join('\u200b')}</span>
        {hasDetails && (
          <span className={styles.code}>
            {disciplineCode(discipline)} · {edition}
          </span>
        )}
      </div>
    </div>
  )
}

interface CoverPatternProps extends CoverStyle {
  readonly width: number
  readonly height: number
}

const CoverPattern = memo(function CoverPattern({ width, height, ...style }: CoverPatternProps) {
  const id = useId()
  const { motif, dots, fade, frame, shade, light, grains } = drawCover(style, width, height)
  return (
    <svg
      aria-hidden
      className={styles.pattern}
      viewBox={`0 0 ${width} ${height}`}
      preserveAspectRatio="xMidYMid slice"
    >
      <linearGradient id={id} gradientUnits="userSpaceOnUse" x1="0" x2="0" y1={fade[0]} y2={fade[1]}>
        <stop stopColor="#fff" stopOpacity="0.3" />
        <stop offset="1" stopColor="#fff" stopOpacity="0" />
      </linearGradient>
      <path d={shade} className={styles.shade} />
      <path d={light} className={styles.light} />
      <path d={motif} className={styles.motif} stroke={`url(#${id})`} />
      <path d={dots} className={styles.dots} />
      <path d={frame} className={styles.frame} />
      <path d={grains} className={styles.grains} />
    </svg>
  )
})

/** In letters as wide as those of a Latin word. */
function longestWord(words: readonly string[]): number {
  return Math.max(1, ...words.flatMap((each) => each.split(/\s+/)).map((word) => word.length))
}

function firstLetter(title: string): string {
  return lettersOf(title.trim()).next().value ?? ''
}
