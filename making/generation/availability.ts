import { lookUp, mapValues } from '@/common/basics'
import { LOCAL_MODELS, MODEL_FILES } from '@/common/generation'
import { availableModelFiles, type ComfyProbeResult, probe } from './server'

/** The generation server, among the services that are asked for by name. */
export const LOCAL_SERVICE = 'comfy'
const FRESH_MS = 30_000
const DEFAULT_MODEL = 'wan-vace-1.3b-local'

/** The files that a model or feature needs, as the server lists them. */
export const REQUIRED_FILES: Readonly<Record<string, readonly string[]>> = mapValues(LOCAL_MODELS, (keys) =>
  keys.map((key) => MODEL_FILES[key]),
)

interface LocalAvailabilitySnapshot {
  /** 0 for never. */
  at: number
  probe: ComfyProbeResult
  /** Null when the server did not say. */
  files: ReadonlySet<string> | null
}

let snapshot: LocalAvailabilitySnapshot = {
  at: 0,
  probe: { ok: false, code: 'unreachable' },
  files: null,
}
let refreshing: Promise<ComfyProbeResult> | undefined

async function refresh(): Promise<ComfyProbeResult> {
  const found = await probe()
  const files = found.ok ? await availableModelFiles().catch(() => null) : null
  snapshot = { at: Date.now(), probe: found, files }
  return found
}

/** Asks the server again, unless it was asked just now; all who ask meanwhile share the answer. */
export async function refreshLocalAvailability({ force = false } = {}): Promise<ComfyProbeResult> {
  if (!force && Date.now() - snapshot.at < FRESH_MS) return snapshot.probe
  refreshing ??= refresh().finally(() => {
    refreshing = undefined
  })
  return refreshing
}

type Code = ComfyProbeResult['code'] | 'model-missing'

export interface LocalModelVerdict {
  action: 'go' | 'warn' | 'block'
  code: Code
  message: string | null
}

const REASONS: Readonly<Partial<Record<Code, string>>> = {
  unreachable: 'ComfyUI läuft nicht — starte den lokalen Server (Port 8188).',
  'http-error': 'ComfyUI antwortet mit einem Fehlerstatus.',
  'model-missing': 'ComfyUI läuft, aber die Modelldateien fehlen.',
  'bridge-error': 'Die ComfyUI-Prüfung selbst ist fehlgeschlagen.',
}

function explain(code: Code, detail?: string): LocalModelVerdict {
  const reason = REASONS[code] ?? 'Lokale Generierung ist nicht bereit.'
  const message = detail && detail !== reason ? `${reason} (${detail})` : reason
  return { action: code === 'bridge-error' ? 'warn' : 'block', code, message }
}

const GO: LocalModelVerdict = { action: 'go', code: 'ok', message: null }

const requiredFor = (key: string) => lookUp(REQUIRED_FILES, key)

/** From the last refresh; nothing is asked here. */
export function localModelStatus(modelId: string): LocalModelVerdict {
  const { probe: found, files } = snapshot
  if (!found.ok) return explain(found.code ?? 'unreachable', found.detail)
  const missing = files ? (requiredFor(modelId) ?? []).filter((file) => !files.has(file)) : []
  return missing.length > 0 ? explain('model-missing', `fehlt: ${missing.join(', ')}`) : GO
}

export const isLocalModelReady = (modelId: string): boolean => localModelStatus(modelId).action !== 'block'

export function explainLocalModel(modelId: string): Pick<LocalModelVerdict, 'code' | 'message'> {
  const { code, message } = localModelStatus(modelId)
  return { code, message }
}

/** Why a local model can't run, in one sentence; null when it can. */
export function whyNotLocal(modelId: string): string | null {
  const { code, message } = localModelStatus(modelId)
  return code === 'unreachable' ? REASONS.unreachable! : message
}

/** For features that a run can do without: only when the server certainly has their files. */
export function isLocalFileListed(key: string): boolean {
  const { probe: found, files } = snapshot
  return Boolean(found.ok && files && requiredFor(key)?.every((file) => files.has(file)))
}

export const localVramFreeMb = (): number | null =>
  snapshot.probe.ok ? (snapshot.probe.vramFreeMb ?? null) : null

export const lastLocalProbe = () => ({ ...snapshot.probe, checkedAt: snapshot.at || null })

/** Makes the local server look like one more service with a key. */
export const withLocalAvailability =
  (hasKey: (service: string) => boolean) =>
  (service: string, modelId = DEFAULT_MODEL): boolean =>
    service === LOCAL_SERVICE ? isLocalModelReady(modelId) : hasKey(service)
