/** Drawn as plain ones: the program has no such font. "\pmb" draws them twice, a little apart. */
const boldLetters = /\\(?:boldsymbol|bm)(?=\s*\{\s*\\math(?:cal|scr|frak|sf|sfit)(?![a-z]))/g
const doubleStruckOne = /\\mathbb\s*(?:1|\{\s*1\s*\})/g

/** A tensor isn't a set, nor the function that tells what is in one a number. */
export function withMissingLetters(tex: string): string {
  return tex.replace(boldLetters, '\\pmb').replace(doubleStruckOne, '{𝟙}')
}
