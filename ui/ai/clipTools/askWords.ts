import { cancelError } from '@/making/model'
import { askText } from '@/ui/editor/kit'

/** A line of words for a tool that has begun; closing the question ends it. */
export async function askWords(question: Parameters<typeof askText>[0]): Promise<string> {
  const text = (await askText(question))?.trim()
  if (!text) throw cancelError()
  return text
}
