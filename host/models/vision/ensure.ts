/*
 * Looks for the configured model in Ollama's list and pulls it if it is missing. Both steps return
 * failures as values that name the model, and `pulled` tells whether it had to be fetched.
 */
import { messageOf } from '@/common/basics'
import { askJson, StatusError } from '@/host/ground/http'
import { config } from './settings'

const LIST_TIMEOUT_MS = 8000
/**
 * Without streaming, the reply comes only when the whole download is done, hence the long limit.
 */
const ENSURE_TIMEOUT_MS = 30 * 60_000

interface ModelList {
  models?: { name?: string; model?: string }[]
}

/** Makes sure that the small model is there, and loads it when it is not. */
export async function ensureModel() {
  const { base, model } = config()
  const fail = (error: string) => ({ ok: false as const, error, model })
  try {
    const list = await askJson<ModelList>({ url: `${base}/api/tags`, within: LIST_TIMEOUT_MS })
    const names = (list?.models ?? []).map((entry) => entry.name || entry.model)
    // Ollama lists a model without a tag as latest, so 'eye' matches 'eye:latest'. A name with a
    // tag has to match exactly.
    if (names.includes(model) || (!model.includes(':') && names.includes(`${model}:latest`)))
      return { ok: true as const, model, pulled: false }
  } catch (error) {
    if (error instanceof StatusError) return fail(`Ollama antwortet nicht (HTTP ${error.status})`)
    return fail(`Ollama nicht erreichbar (${messageOf(error)})`)
  }

  console.log('[vision]', 'pulling', model)
  const refused = `Modell ${model} konnte nicht geladen werden`
  try {
    const answer = await askJson<{ error?: string } | null>({
      url: `${base}/api/pull`,
      json: { name: model, stream: false },
      within: ENSURE_TIMEOUT_MS,
    })
    // A pull can fail although the HTTP status is fine; the body then carries the error.
    if (answer?.error) return fail(`Modell ${model}: ${answer.error}`)
  } catch (error) {
    if (error instanceof StatusError) return fail(`${refused} (HTTP ${error.status})`)
    // A SyntaxError, as from a body that is not JSON, is let through and counts as pulled.
    if (!(error instanceof SyntaxError)) return fail(`${refused} (${messageOf(error)})`)
  }
  console.log('[vision]', 'pulled', model)
  return { ok: true as const, model, pulled: true }
}
