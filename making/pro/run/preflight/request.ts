import { isRecord } from '@/common/basics'
import { unlessStopped } from '@/making/model'
import { fetchRequestRead, type ReadRequest } from '@/making/pro/gateway'

/** What the gateway makes of a request; without an answer the plain text. Fails only when the run is stopped. */
export async function readRequestAhead(text: string, signal: AbortSignal): Promise<ReadRequest> {
  const prompt = text.trim()
  const unread: ReadRequest = { prompt, read_by: 'none' }
  if (!prompt) return unread
  try {
    const { request } = await fetchRequestRead({ prompt }, { signal })
    return isRecord(request) ? { ...request, prompt: request.prompt || prompt } : unread
  } catch (error) {
    return unlessStopped(unread, '[proRequestRead] the request could not be read ahead:', signal)(error)
  }
}

/** The language that the film is to speak, in two or three letters; empty when the request names none. */
export function soundLanguageOf({ sound_language: language }: ReadRequest): string {
  const [short = ''] = String(language ?? '')
    .trim()
    .toLowerCase()
    .split(/[-_]/)
  return /^[a-z]{2,3}$/.test(short) ? short : ''
}
