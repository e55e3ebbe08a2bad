import type { GatewayNews, Jobs } from '@/host/bridge'
import { connectionFailure, send, textPieces } from '@/host/ground/http'
import { gatewayAddress, keyOf, streamForm } from '@/host/keys'

/** Sends a form to the gateway with its key, and hands on what it says while it still works. */
export async function postForm(
  { endpoint, form }: Jobs['gateway:post']['input'],
  { progress, signal }: { progress(news: GatewayNews): void; signal: AbortSignal },
): Promise<Jobs['gateway:post']['result']> {
  const base = gatewayAddress()
  if (!base) throw new Error('VITE_MGW_BASE_URL not set')
  const key = await keyOf('gateway')
  if (!key) throw new Error('VITE_MGW_API_KEY not set')
  if (!/^\/v1\/[\w/-]+$/.test(endpoint)) throw new Error(`No endpoint of the gateway: ${endpoint}`)
  const { body, type, length } = await streamForm(form, progress)
  const headers = { Authorization: `Bearer ${key}`, 'Content-Type': type, 'Content-Length': length }
  // It may think for an hour without a word.
  try {
    const answer = await send({ url: base + endpoint, method: 'POST', headers, body, signal })
    for await (const text of textPieces(answer.body)) if (text) progress({ text })
    return { status: answer.status }
  } catch (error) {
    throw signal.aborted ? error : new Error(connectionFailure(error), { cause: error })
  }
}
