import { clamp } from '@/common/basics'
import { pollJob } from './pollJob'
import { bodyText, cloudService, inMemory } from './service'

const ORIGIN = 'https://api.bfl.ai'

const bfl = cloudService({
  service: 'bfl',
  label: 'Black Forest Labs',
  base: `${ORIGIN}/v1`,
  noKey: 'Configure your BFL (Black Forest Labs) API key in Settings → API-Schluessel',
})

const POLL_MS = 2000
const TIMEOUT_MS = 180_000

export interface FluxOptions {
  model?: string
  width?: number
  height?: number
  aspectRatio?: string
  seed?: number
  referenceImages?: readonly { base64?: string }[]
  referenceImageBase64?: string
  /** Gets the job as soon as the service has it: `resume` waits for it later too. */
  onJob?: (job: object) => void
}

const side = (pixels: number | undefined) => clamp(Math.round((pixels || 1024) / 32) * 32, 256, 1440)

/** Bare pictures: the older models take one, the others each under the name that belongs to its place in the list. */
function references(model: string, { referenceImages, referenceImageBase64: single }: FluxOptions) {
  const list = referenceImages?.length ? referenceImages : [{ base64: single }]
  if (model.startsWith('flux-pro-1.1')) return list[0]!.base64 ? { image_prompt: list[0]!.base64 } : {}
  return Object.fromEntries(
    list.flatMap(({ base64 }, index) =>
      base64 ? [[index === 0 ? 'input_image' : `input_image_${index + 1}`, base64]] : [],
    ),
  )
}

interface Progress {
  status?: string
  result?: { sample?: string; seed?: number; error?: string } | null
}

const REFUSALS: Readonly<Record<number, string>> = {
  401: 'BFL API-Key ungueltig oder abgelaufen. Pruefe deinen Key in Settings → API-Schluessel',
  402: `Dein BFL-Guthaben ist aufgebraucht. Lade Credits auf unter ${ORIGIN}`,
  403: 'BFL API-Key ungueltig oder abgelaufen. Pruefe deinen Key in Settings → API-Schluessel',
}

export async function generateImage(prompt: string, options: FluxOptions = {}) {
  const { model = 'flux-pro-1.1', aspectRatio, seed } = options
  const width = side(options.width)
  const height = side(options.height)
  const size =
    model === 'flux-pro-1.1-ultra' && aspectRatio ? { aspect_ratio: aspectRatio } : { width, height }
  console.log(`[Flux] Submitting ${model} task (${width}x${height})...`)
  const submitted = await bfl.post<{ id?: string; polling_url?: string }>(`/${model}`, {
    prompt,
    ...size,
    ...(seed !== undefined && seed !== null && { seed }),
    ...references(model, options),
  })
  const { status, body } = submitted
  if (status !== 200)
    throw bfl.fail(REFUSALS[status] ?? `Flux API error (${status}): ${bodyText(body)}`, submitted)
  const { id, polling_url: pollingUrl } = body
  const job = { at: pollingUrl ? bfl.addressIn(pollingUrl) : `/get_result?id=${bfl.idIn(id)}` }
  options.onJob?.(job)
  return resume(job)
}

/** Waits for a picture that was ordered before. */
export const resume = async (job: object) =>
  pollJob({
    everyMs: POLL_MS,
    looks: TIMEOUT_MS / POLL_MS,
    timedOut: () => bfl.fail('Flux generation timed out (3 minutes). Please try again.'),
    async look(index) {
      const answer = await bfl.request<Progress>((job as { at: string }).at)
      if (answer.status !== 200)
        throw bfl.fail(`Flux poll error (${answer.status}): ${JSON.stringify(answer.body)}`, answer)
      const { status: state, result } = answer.body
      if (state === 'Error' || state === 'Failed') {
        const reason = result?.error ?? (result ? JSON.stringify(result) : 'Unknown error')
        throw bfl.failedJob(`Flux generation failed: ${reason}`)
      }
      // "Request Moderated", "Content Moderated"; a new one may not be found at first, and one that is gone never is.
      if (/Moderated$/.test(String(state)) || (index > 2 && state === 'Task not found'))
        throw bfl.failedJob(`Flux generation failed: ${state}`)
      if (state !== 'Ready' || !result?.sample) {
        console.log(`[Flux] Status: ${state}, waiting...`)
        return undefined
      }
      console.log('[Flux] Image ready, downloading...')
      const blob = await bfl.download(result.sample, (code) => `Failed to download Flux image (${code})`)
      return { ...inMemory(blob), seed: result.seed ?? null }
    },
  })

export const { isAvailable } = bfl
