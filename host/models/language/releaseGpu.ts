/*
 * Asks Ollama which models are loaded and unloads those the caller means, one after another. If
 * the list cannot be had, nothing is released and the error is returned; each unloading is wrapped
 * on its own, and only models whose unloading was confirmed are reported.
 */
import { mayFail, messageOf } from '@/common/basics'
import { askJson, readText, send } from '@/host/ground/http'
import { ollamaAddress } from './settings'

const OLLAMA_UNLOAD_TIMEOUT_MS = 8000

/** Lets go of the models that hold the graphics card, for stages that need all of it. */
export async function releaseOllamaModels(
  isMeant: (model: string) => boolean = () => true,
): Promise<{ released: string[]; error?: string }> {
  const base = ollamaAddress()
  const within = OLLAMA_UNLOAD_TIMEOUT_MS
  const asked = askJson<{ models?: { model?: string; name?: string }[] }>({ url: `${base}/api/ps`, within })
  // A failure turns into its message here, so a string below means that there is no list.
  const loaded = await asked.catch(messageOf)
  if (typeof loaded === 'string') return { released: [], error: loaded }
  const released: string[] = []
  for (const model of (loaded?.models ?? []).map((entry) => entry.model || entry.name)) {
    if (!model || !isMeant(model)) continue
    await mayFail(`[qwen] could not unload ${model}:`, async () => {
      // A request without a prompt and with `keep_alive` 0 makes Ollama drop the model at once.
      const answer = await send({
        url: `${base}/api/generate`,
        method: 'POST',
        headers: { 'Content-Type': 'application/json' },
        body: JSON.stringify({ model, keep_alive: 0 }),
        within,
      })
      // The model is gone once the answer is whole.
      await readText(answer)
      if (answer.isOk) released.push(model)
    })
  }
  if (released.length > 0) console.log(`[qwen] unloaded from the GPU: ${released.join(', ')}`)
  return { released }
}
