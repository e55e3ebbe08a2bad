/*
 * Has a vision model describe a picture and boils the answer down to one line of plain text. A
 * missing picture, a missing model and a failed call all end as an empty text.
 */
import { type AskVision, recordIn, said } from './ask'

/**
 * Takes plain prose as it is, and joins the string values when the model chose other keys; braces
 * around broken JSON give an empty record and so an empty text.
 */
function lookIn(answer: string): string {
  const record = recordIn(answer)
  if (!record) return answer
  if (typeof record.look === 'string') return record.look
  return Object.values(record)
    .filter((value) => typeof value === 'string')
    .join(' ')
}

/** What a picture shows, told so that a painter could draw it again; empty when nobody can tell. */
export async function describeLook(
  picture: string | { base64?: string; dataUrl?: string } | null | undefined,
  { subject = '', ask = null }: { subject?: string; ask?: AskVision | null } = {},
): Promise<string> {
  const image = typeof picture === 'string' ? picture : (picture?.base64 ?? picture?.dataUrl)
  if (!image || !ask) return ''
  const answer = await said(ask, image, `describe:${subject || 'frame'}`, [
    `Describe ${subject ? `the ${subject}` : 'the main subject'} in picture 1 so that a painter could draw it again exactly.`,
    'Say only what is visible: materials, colours, shapes, size, parts and details, and where it is in the frame (left, centre or right; front or back).',
    'No mood, no story, no guesses about what is not visible, no words written in the picture.',
    'Answer as strict JSON: {"look": "<one or two short sentences>"}.',
  ])
  return lookIn(answer).replace(/\s+/g, ' ').trim()
}
