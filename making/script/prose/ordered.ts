import { listIn, numberIn } from '@/common/basics'
import { type Asking, secondOpinion } from '../opinion'

interface Question extends Asking {
  /** What was ordered, as the writer got it. */
  order: string
}

/** "Oma erzählt selbst" is right in a film that usually has a narrator: the order goes before the rules of its kind. */
export async function withoutOrdered(
  faults: readonly string[],
  { order, ...asking }: Question,
): Promise<string[]> {
  if (faults.length === 0 || !order) return [...faults]
  const asked = {
    system:
      'An editor objects to the narration of a video, and knows only the usual rules for videos of its kind. You say which objections go against what was ordered. You do not judge the narration itself.\nOutput JSON only.',
    user: [
      order,
      '',
      'THE OBJECTIONS:',
      ...faults.map((fault, index) => `${index + 1}. ${fault}`),
      '',
      'Which of them object to what the order itself asks for: who tells it, in which person ("I", "she"), or whether it speaks to the viewer? An order that says nothing of that asks for none of it.',
      'Return { "ordered": [number] } — the numbers of those objections; an empty list when all of them stand.',
    ].join('\n'),
  }
  const { ordered } = await secondOpinion(asking, asked, 'objections were not held against the order')
  const numbers = new Set(listIn(ordered).map(numberIn))
  return faults.filter((_, index) => !numbers.has(index + 1))
}
