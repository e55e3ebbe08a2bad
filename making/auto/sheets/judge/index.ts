import { messageOf } from '@/common/basics'
import type { VisionServices } from '../../deps'
import type { JudgeExpectation } from './expectation'
import { judgeFault, type PictureFault } from './fault'
import { judgeQuestion } from './question'
import { readJudgeVerdict } from './verdict'

export * from './expectation'
export type { PictureFault } from './fault'

interface PictureJudge {
  /** Null for a good picture, and where nobody can tell. */
  judge(
    picture: { base64?: string },
    expectation: JudgeExpectation,
    about: { label: string },
  ): Promise<PictureFault | null>
}

interface JudgeOptions extends Partial<VisionServices> {
  onNotice(text: string): void
}

/** Looks at drawn pictures with a small model: picture models double people, write words and lose products. */
export function pictureJudge({ ask, ensure, onNotice }: JudgeOptions): PictureJudge {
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
      if (reason)
        onNotice(`Bildprüfung nicht verfügbar (${reason}) — die Bilder werden ungeprüft übernommen.`)
      return reason === null
    }))

  return {
    async judge({ base64 }, expectation, { label }) {
      if (!base64 || !(await prepare())) return null
      const { photo } = expectation
      const images = photo ? [base64, photo] : [base64]
      const answer = await ask!({ images, question: judgeQuestion(expectation), label }).catch(() => null)
      const verdict = answer?.ok ? readJudgeVerdict(answer.answer) : null
      return verdict && judgeFault(expectation, verdict)
    },
  }
}
