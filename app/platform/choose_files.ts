interface FileChoice<T> {
  /** Of their names. */
  readonly endings: readonly string[]
  readonly multiple: boolean
  /** The host finds them in the element with this id. */
  readonly take: (elementId: string) => Promise<T>
}

/** Lets the person choose files of this computer. Nothing when they think better of it. */
export function chooseFiles<T>({ endings, multiple, take }: FileChoice<T>): Promise<T | undefined> {
  return withElement(async (input) => {
    input.accept = endings.map((ending) => `.${ending}`).join()
    input.multiple = multiple
    const isChosen = await new Promise<boolean>((resolve) => {
      input.onchange = () => resolve(true)
      input.oncancel = () => resolve(false)
      input.click()
    })
    return isChosen ? take(input.id) : undefined
  })
}

/** The same for files that the person has dropped. */
export function takeDroppedFiles<T>(files: FileList, take: FileChoice<T>['take']): Promise<T> {
  return withElement((input) => {
    input.files = files
    return take(input.id)
  })
}

async function withElement<T>(use: (input: HTMLInputElement) => Promise<T>): Promise<T> {
  const input = document.createElement('input')
  Object.assign(input, { type: 'file', id: `files-${crypto.randomUUID()}`, hidden: true })
  document.body.append(input)
  try {
    return await use(input)
  } finally {
    input.remove()
  }
}
