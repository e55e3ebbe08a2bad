import { messageOf } from '@/common/basics'
import type { VisionServices } from '../../deps'
import type { JudgeExpectation } from './expectation'
import { judgeFault, type PictureFault, placementFaults } from './fault'
import { judgeQuestion } from './question'
import { type JudgeVerdict, readJudgeVerdict } from './verdict'

export * from './expectation'
export type { PictureFault } from './fault'

/** What was thought of one picture. */
interface JudgeNote {
  label: string
  error?: string
  verdict?: JudgeVerdict
  placement?: { swapped: string[]; missing: string[] }
  expectation?: object
  fault?: string | null
}

const summaryOf = ({ people, product, placed = [], objects = [] }: JudgeExpectation) => ({
  people: people ?? null,
  product: product ?? '',
  ...(placed.length > 0 && { placed: placed.map(({ name, side }) => `${name}: ${side}`) }),
  ...(objects.length > 0 && { objects: objects.map(({ name }) => name) }),
})

interface JudgeOptions extends Partial<VisionServices> {
  onNotice(text: string): void
}

/** Looks at drawn pictures with a small model: picture models double people, write words and lose products. */
export function pictureJudge({ ask, ensure, onNotice }: JudgeOptions) {
  const notes: JudgeNote[] = []
  let unavailable: string | null = null
  let isReady: Promise<boolean> | null = null

  async function reasonAgainst(): Promise<string | null> {
    if (!ask) return 'kein Bildprüfer'
    if (!ensure) return null
    try {
      const { ok, pulled, model, error } = await ensure()
      if (ok && pulled) onNotice(`Bildprüfer ${model} ist geladen.`)
      return ok ? null : error || 'nicht verfügbar'
    } catch (error) {
      return messageOf(error)
    }
  }

  const prepare = () =>
    (isReady ??= reasonAgainst().then((reason) => {
      unavailable = reason
      if (reason)
        onNotice(`Bildprüfung nicht verfügbar (${reason}) — die Bilder werden ungeprüft übernommen.`)
      return reason === null
    }))

  return {
    prepare,
    record: () => [...notes],
    get unavailable(): string | null {
      return unavailable
    },
    /** Null for a good picture, and where nobody can tell. */
    async judge(
      { base64 }: { base64?: string },
      expectation: JudgeExpectation,
      { label }: { label: string },
    ): Promise<PictureFault | null> {
      if (!base64 || !(await prepare())) return null
      const { photo } = expectation
      const images = photo ? [base64, photo] : [base64]
      const answer = await ask!({ images, question: judgeQuestion(expectation), label }).catch((error) => ({
        ok: false,
        answer: '',
        error: messageOf(error),
      }))
      const verdict = answer.ok ? readJudgeVerdict(answer.answer) : null
      if (!verdict) {
        notes.push({ label, error: answer.error || 'unknown' })
        return null
      }
      const fault = judgeFault(expectation, verdict)
      const placement = placementFaults(expectation, verdict)
      notes.push({
        label,
        verdict,
        ...(placement && { placement }),
        expectation: summaryOf(expectation),
        fault: fault?.reason ?? null,
      })
      return fault
    },
  }
}
