export interface Licence {
  readonly name: string
  readonly version: string
  readonly licence: string
  readonly text: string
}

/** Of everything that the browser was built with. */
export async function loadLicences(): Promise<readonly Licence[]> {
  const answer = await fetch('/licences.json')
  if (!answer.ok) throw new Error(`licences.json: ${answer.status}`)
  return answer.json()
}
