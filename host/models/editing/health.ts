/*
 * Asks a host whether it is up and explains the failure in words that fit the path asked. `health`
 * and `augmentationHealth` differ only in the `Probe` they give to `ask`, which does the request
 * and sorts the outcomes. Failures are returned with `ok` false, and both functions add the base
 * address that was used, so the caller can show which host was meant.
 */
import { messageOf } from '@/common/basics'
import { readText, send, TimeoutError } from '@/host/ground/http'
import { addressOf, getConfig } from './settings'

const HEALTH_TIMEOUT_MS = 4000
/**
 * Upper bound handed to `readText`, one mebibyte, as a health answer has no reason to be longer.
 */
const HEALTH_BYTES = 1024 * 1024

interface Probe {
  path: string
  name: string
  notJson(baseUrl: string, status: number): string
  /** Said of a host that answers but has no such path. */
  missing?: string
}

/**
 * Has no `missing` text, so a 404 here is treated like other answers: with its body if that is
 * JSON, otherwise through `notJson`.
 */
const CHAT: Probe = {
  path: '/health',
  name: 'Health',
  notJson: (baseUrl, status) =>
    `Non-JSON health response from ${baseUrl} (HTTP ${status}). Likely the Cloudflare tunnel/edge is up but the origin (cloudflared on Linux) isn't running.`,
}

const AUGMENTATION: Probe = {
  path: '/api/vfx/health',
  name: 'Augmentation-health',
  notJson: (baseUrl, status) => `Non-JSON augmentation-health response from ${baseUrl} (HTTP ${status}).`,
  missing:
    'No augmentation pipeline at this host (/api/vfx/health returned 404). The host at ZQ_MODEL_API_URL is likely the Qwen LLM server, not the vfx-backend Docker container. Start the augmentation container on the Linux PC, or point ZQ_MODEL_API_URL at the host that is already running it.',
}

async function ask({ path, name, notJson, missing }: Probe, baseUrl: string) {
  const url = addressOf(path, baseUrl)
  if (!url)
    return { ok: false as const, error: 'Invalid base URL (BASE_URL or ZQ_MODEL_API_URL): Invalid URL' }
  try {
    const answer = await send({ url, silence: HEALTH_TIMEOUT_MS, redirects: 0 })
    const { status, isOk } = answer
    const text = await readText(answer, HEALTH_BYTES)
    // Decided before parsing, because a 404 page may be JSON or HTML and means the same for this
    // probe.
    if (missing && status === 404) return { ok: false as const, status, error: missing }
    // A `try` of its own keeps the status in the result; the outer `catch` handles failures that
    // have none to report.
    try {
      // JSON alone doesn't make a host healthy: a 503 with a JSON body gives `ok` false, and the
      // body is still passed on.
      return { ok: isOk, status, body: JSON.parse(text) as unknown }
    } catch {
      return { ok: false as const, status, error: notJson(baseUrl, status) }
    }
  } catch (error) {
    const isSilent = error instanceof TimeoutError
    return {
      ok: false as const,
      error: isSilent ? `${name} check timed out hitting ${baseUrl}` : messageOf(error),
    }
  }
}

export async function health() {
  const { baseUrl, model } = getConfig()
  return { ...(await ask(CHAT, baseUrl)), configured_model: model, base_url: baseUrl }
}

export async function augmentationHealth() {
  const { baseUrl } = getConfig()
  return { ...(await ask(AUGMENTATION, baseUrl)), base_url: baseUrl }
}
