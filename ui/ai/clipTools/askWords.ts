import { askText } from '@/ui/editor/kit'
import { JobCancelled } from './job'

/** A line of words for a tool that has begun; closing the question ends it. */
export async function askWords(question: Parameters<typeof askText>[0]): Promise<string> {
  const text = (await askText(question))?.trim()
  if (!text) throw new JobCancelled()
  return text
}
