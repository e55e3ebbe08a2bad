import type { StepStatus } from '@/making/chat/messages'
import type { RunIo } from '@/making/runs'
import type { Storyboard } from '@/making/script'

type CardIo = Pick<RunIo, 'nextMsgId' | 'pushMessage' | 'patchMessage'>

interface StepChange {
  status: StepStatus
  label: string
  done?: number
  total?: number
  /** The step's own lines; what was noted under it stays below them. */
  detail?: readonly string[]
}

type Script = Pick<Storyboard, 'scenes'> | null

/** Pictures and sentences are called as the script's review calls them: by their places, which their ids may not tell. */
export const withPlaces = (text: string, script: Script): string =>
  text.replace(
    /\b(?:Shot |Sprachzeile )?(sc(\d+)_([sl])(\d+)(?:_p\d+)?)\b/g,
    (_, id: string, ofScene: string, kind: string, ofPart: string) => {
      const places = (script?.scenes ?? []).flatMap(({ shots, narration }, scene) => {
        const part = (kind === 's' ? shots : narration).findIndex((one) => one.id === id)
        return part < 0 ? [] : [[scene + 1, part + 1]]
      })
      const [scene, part] = places[0] ?? [ofScene, ofPart]
      return `Szene ${scene}, ${kind === 's' ? 'Bild' : 'Satz'} ${part}`
    },
  )

/** One card of the chat for each phase of a run, and the notes under the one that works. */
export function createStepCards({ nextMsgId, pushMessage, patchMessage }: CardIo, scriptNow: () => Script) {
  const cards = new Map<string, { id: string; own: readonly string[]; notes: string[] }>()
  let current: string | null = null

  function update(phase: string, { status, label, done = 0, total = 0, detail }: StepChange): void {
    let card = cards.get(phase)
    if (!card) {
      card = { id: nextMsgId(), own: [], notes: [] }
      cards.set(phase, card)
      const createdAt = Date.now()
      pushMessage({
        id: card.id,
        role: 'auto_step',
        phase,
        label,
        done,
        total,
        status: 'running',
        detail: [],
        createdAt,
      })
    }
    current = phase
    if (detail) card.own = detail.map((line) => withPlaces(line, scriptNow()))
    patchMessage(card.id, { status, label, done, total, detail: [...card.own, ...card.notes] })
  }

  return {
    update,
    note(text?: string | null): void {
      if (!text) return
      if (!current) update('notes', { status: 'done', label: 'Hinweise' })
      const card = cards.get(current!)!
      const line = withPlaces(text, scriptNow())
      if (line !== card.notes.at(-1)) card.notes.push(line)
      patchMessage(card.id, { detail: [...card.own, ...card.notes] })
    },
    /** What is running is over. */
    end(status: StepStatus): void {
      const card = current && cards.get(current)
      if (card) patchMessage(card.id, { status, detail: [...card.own, ...card.notes] })
    },
  }
}

export type StepCards = ReturnType<typeof createStepCards>
