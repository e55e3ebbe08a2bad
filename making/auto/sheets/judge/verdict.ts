import { isRecord } from '@/common/basics'
import { extractModelJson } from '@/making/model'

/** What a model has seen; null where it was not asked or said nothing that can be read. */
export interface JudgeVerdict {
  shows?: boolean | null
  people: number | null
  text: boolean
  productVisible: boolean | null
  productMatches: boolean | null
}

const isTrue = (value: unknown) => value === true || /^(?:true|yes|ja)$/i.test(String(value).trim())

export function readJudgeVerdict(text?: string): JudgeVerdict | null {
  const answer = extractModelJson(text)
  if (!isRecord(answer)) return null
  const people = Number.parseInt(String(answer.people), 10)
  const asked = (key: string) => (key in answer ? isTrue(answer[key]) : null)
  return {
    ...('shows' in answer && { shows: isTrue(answer.shows) }),
    people: Number.isNaN(people) ? null : Math.max(0, people),
    text: isTrue(answer.text),
    productVisible: asked('product_visible'),
    productMatches: asked('product_matches'),
  }
}
