/*
 * Asks the language model's server for its health path and reports the result together with the
 * configured model and address. A missing or faulty address is reported without a request, and a
 * failed request becomes a result as well.
 */
import { jsonOrNull, messageOf } from '@/common/basics'
import { readText, send, TimeoutError } from '@/host/ground/http'
import { addressFault, getConfig } from './settings'

const HEALTH_TIMEOUT_MS = 4000

export async function health() {
  const { baseUrl, model } = getConfig()
  // Gives every failure the same configuration fields as a success, with null for an address that
  // isn't set.
  const fail = (error: string) => ({
    ok: false as const,
    error,
    configured_model: model,
    base_url: baseUrl || null,
  })
  if (!baseUrl) return fail('QWEN_BASE_URL (or BASE_URL fallback) is not set in .env')
  const fault = addressFault(baseUrl)
  if (fault) return fail(fault)
  try {
    const answer = await send({ url: `${baseUrl}/health`, silence: HEALTH_TIMEOUT_MS, redirects: 0 })
    // A body that isn't JSON becomes null and is no failure; `ok` depends on the HTTP status
    // alone.
    const body = jsonOrNull(await readText(answer))
    return { ok: answer.isOk, status: answer.status, body, configured_model: model, base_url: baseUrl }
  } catch (error) {
    return fail(
      error instanceof TimeoutError ? `Qwen health check timed out hitting ${baseUrl}` : messageOf(error),
    )
  }
}
