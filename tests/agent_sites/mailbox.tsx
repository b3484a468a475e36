import { useEffect, useRef, useState } from 'react'
import { createRoot } from 'react-dom/client'

interface Letter {
  readonly id: number
  readonly from: string
  readonly subject: string
  readonly text: string
}

function post(path: string, body: object): Promise<Response> {
  const headers = { 'content-type': 'application/json' }
  return fetch(path, { method: 'POST', headers, body: JSON.stringify(body) })
}

async function inbox(): Promise<readonly Letter[]> {
  return (await fetch('/api/letters')).json()
}

function Mailbox() {
  const [letters, setLetters] = useState<readonly Letter[]>([])
  const [openId, setOpenId] = useState(Number(location.hash.slice(1)))
  const [isAnswering, setAnswering] = useState(false)
  const [note, setNote] = useState('')
  useEffect(() => void inbox().then(setLetters), [])
  const open = letters.find(({ id }) => id === openId)
  const archive = async (id: number) => {
    await post('/api/archive', { id })
    setNote('Archived')
    setLetters(await inbox())
  }
  return (
    <>
      <header>
        <b>Mail</b> <span role="status">{note}</span>
      </header>
      <main>
        <ul aria-label="Inbox" style={{ padding: 0 }}>
          {letters.map((letter) => (
            <LetterRow
              key={letter.id}
              letter={letter}
              onOpen={() => {
                location.hash = String(letter.id)
                setOpenId(letter.id)
                setAnswering(false)
              }}
              onArchive={() => void archive(letter.id)}
            />
          ))}
        </ul>
        {open && (
          <article>
            <h1>{open.subject}</h1>
            <p>From {open.from}</p>
            <p>{open.text}</p>
            <button type="button" onClick={() => setAnswering(true)}>
              Reply
            </button>
          </article>
        )}
        {open && isAnswering && (
          <Editor
            letter={open}
            onSent={() => {
              setAnswering(false)
              setNote('Message sent')
            }}
          />
        )}
      </main>
    </>
  )
}

/** Its buttons are there only while the mouse is over it. */
function LetterRow({
  letter,
  onOpen,
  onArchive,
}: {
  letter: Letter
  onOpen: () => void
  onArchive: () => void
}) {
  const [isHovered, setHovered] = useState(false)
  return (
    <li
      style={{ display: 'flex', gap: 12, borderBottom: '1px solid #ddd', height: 36, alignItems: 'center' }}
      onMouseEnter={() => setHovered(true)}
      onMouseLeave={() => setHovered(false)}
    >
      {/* biome-ignore lint/a11y: many real lists are no better */}
      <div style={{ flex: 1, cursor: 'pointer' }} onClick={onOpen}>
        <b>{letter.from}</b> {letter.subject}
      </div>
      {isHovered && (
        <button type="button" aria-label={`Archive ${letter.subject}`} onClick={onArchive}>
          ⬇
        </button>
      )}
    </li>
  )
}

function Editor({ letter, onSent }: { letter: Letter; onSent: () => void }) {
  const text = useRef<HTMLDivElement>(null)
  const send = async () => {
    const [to, subject] = [letter.from, `Re: ${letter.subject}`]
    // biome-ignore lint/performance/useDomNodeTextContent: with its lines
    await post('/api/send', { to, subject, text: text.current?.innerText.trim() })
    onSent()
  }
  return (
    <section aria-label="Reply">
      <p>To {letter.from}</p>
      {/* biome-ignore lint/a11y/useSemanticElements: text with marks, as mail has it */}
      <div
        ref={text}
        role="textbox"
        tabIndex={0}
        aria-multiline
        aria-label="Message"
        contentEditable
        suppressContentEditableWarning
        style={{ minHeight: 120, border: '1px solid #999', padding: 8 }}
      />
      <button type="button" onClick={() => void send()}>
        Send
      </button>
    </section>
  )
}

createRoot(document.getElementById('app') as HTMLElement).render(<Mailbox />)
