import type { RunIo } from '@/making/runs'
import { surely } from '../../meaning'
import type { ChatMessage } from '../../messages'
import { type Reading, readMessage, type Situation } from '../../reading'

type Want = Reading['want']

const NEW_CUT = 'Soll ich deine Videos in einem neuen Projekt neu schneiden?'

interface Request {
  prompt: string
  messages: readonly ChatMessage[]
  situation: Situation
  io: Pick<RunIo, 'awaitApproval'>
}

function readingOf({ prompt, messages }: Request) {
  const sent = messages.findLast((message) => message.role === 'user')
  return sent?.role === 'user' && sent.text.trim() === prompt.trim() ? sent.reading : null
}

/** What somebody wants of whom the assistant thinks that they want a film, a new cut or a clip again. */
export function wishOf(request: Request) {
  const { prompt, situation, io } = request
  const sure = surely(prompt)
  const said = readingOf(request) ?? sure
  const clipNumber = sure?.clip
  let asked: Promise<Reading | null> | undefined
  /** Most requests are edits, which nobody has to read twice. */
  const read = () => {
    asked ??= said ? Promise.resolve(said) : readMessage(prompt, situation)
    return asked
  }
  return {
    read,
    /** Who has not asked for a new cut in so many words is asked first. */
    wantsCut: async () => (await read())?.want === 'cut' || io.awaitApproval({ question: NEW_CUT }),
    /** For a model that may overlook what the request was read as. */
    reminder: (wants: readonly Want[], text: string) =>
      said && wants.includes(said.want) ? text : undefined,
    /** "Mach Clip 3 neu" says all that the tool needs to know. */
    namedClip: clipNumber ? { clipNumber, note: prompt } : undefined,
  }
}

export type Wish = ReturnType<typeof wishOf>
