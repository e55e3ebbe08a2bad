import { withStop } from '@/common/async'
import { messageOf } from '@/common/basics'
import { desktop } from '@/host/bridge'
import type { CameraPlacement, RoomPlan, ShotLayout } from '@/making/script'
import type { PlacedRoom } from './atShot'

const ONLY_IN_APP = 'Der 3D-Entwurf (Blender) läuft nur in der App.'

type BlockoutFault = 'missing' | 'unreachable' | 'failed'

interface SketchShot {
  fps: number
  frames: number
  width: number
  height: number
  camera: CameraPlacement
  /** In a straight line from the first. */
  cameraEnd: CameraPlacement
  moves: ShotLayout['moves']
  poses: ShotLayout['poses']
}

type Answer<Result> = (Result & { ok: true }) | ({ [Key in keyof Result]: null } & Failure)
interface Failure {
  ok: false
  error: string
  faultCode: BlockoutFault
  code?: string
}

interface Steps {
  onProgress?: (progress: { label?: unknown; fraction?: unknown }) => void
  signal?: AbortSignal
}

interface Sketch {
  video: string
  first: string | null
  seconds: number | null
}

/** Draws places and shots as grey models. */
export interface BlockoutClient {
  probe(): Promise<{ ok: boolean; ready: boolean; reason: string | null }>
  /** Loads the renderer; what fails is raised. */
  install(steps?: Steps): Promise<unknown>
  render(
    request: { layout?: PlacedRoom | null; shot?: SketchShot | null; outDir?: string } & Steps,
  ): Promise<Answer<Sketch>>
  /** A place from above, with the names of everything in it. */
  plan(request: { layout?: RoomPlan | null; out?: string } & Steps): Promise<Answer<{ path: string }>>
  /** Several sketches as one film. */
  concat(request: {
    videos: readonly string[]
    out?: string
  }): Promise<{ ok: true; path: string } | { ok: false; path: null; error: string }>
}

const MISSING = new Set(['EMISSING', 'EPLATFORM', 'ECHECKSUM', 'EDOWNLOAD', 'EUNPACK'])

function faultOf(code: unknown): BlockoutFault {
  if (MISSING.has(String(code))) return 'missing'
  return !code || code === 'EDEAD' || code === 'ESTALL' ? 'unreachable' : 'failed'
}

const blockout = () => globalThis.desktopApi?.blockout && desktop().blockout

/** Hears of the progress as long as the work takes; a stop ends it in the host too. */
async function following<Result>(
  { onProgress, signal }: Steps,
  work: () => Promise<Result>,
): Promise<Result> {
  signal?.throwIfAborted()
  const api = blockout()!
  const leave = onProgress && api.onProgress(onProgress)
  return withStop(signal, () => api.cancel().catch(() => {}), work).finally(leave)
}

/** One job of the renderer; whatever goes wrong is part of the answer. */
async function callBlockout<Result extends object>(
  operation: 'render' | 'plan',
  payload: Record<string, unknown>,
  steps: Steps,
  defaults: { [Key in keyof Result]: null },
): Promise<Answer<Result>> {
  const failed = (error: string, faultCode: BlockoutFault, code?: string) =>
    ({ ...defaults, ok: false, error, faultCode, ...(code && { code }) }) as Answer<Result>
  const api = blockout()
  if (!api?.[operation]) return failed(ONLY_IN_APP, 'unreachable')
  try {
    const answer: Record<string, unknown> = await following(steps, () => api[operation](payload))
    steps.signal?.throwIfAborted()
    if (answer.ok) return { ...defaults, ...answer, ok: true } as unknown as Answer<Result>
    const code = answer.code === undefined ? undefined : String(answer.code)
    return failed(String(answer.error || 'Blender-Fehler'), faultOf(code), code)
  } catch (error) {
    steps.signal?.throwIfAborted()
    return failed(messageOf(error), 'unreachable')
  }
}

export const blockoutClient: BlockoutClient = {
  async probe() {
    const failed = (reason: string) => ({ ok: false, ready: false, reason })
    const api = blockout()
    if (!api) return failed(ONLY_IN_APP)
    const answer = await api.probe().catch(messageOf)
    if (typeof answer === 'string') return failed(answer)
    const { ok, ready, reason } = answer as Record<string, unknown>
    return { ok: ok === true, ready: ready === true, reason: reason ? String(reason) : null }
  },
  async install(steps = {}) {
    const raise = (message: string, faultCode: BlockoutFault) => {
      throw Object.assign(new Error(message), { faultCode })
    }
    const api = blockout()
    if (!api) return raise(ONLY_IN_APP, 'unreachable')
    const answer = await following(steps, () => api.install())
    steps.signal?.throwIfAborted()
    return answer.ok
      ? answer
      : raise(String(answer.error || 'Blender konnte nicht eingerichtet werden.'), 'missing')
  },
  async render({ layout, shot, outDir, ...steps }) {
    const defaults = { video: null, first: null, seconds: null }
    if (!layout || !shot)
      return {
        ...defaults,
        ok: false,
        faultCode: 'failed',
        error: 'Layout und Einstellung (shot) werden gebraucht.',
      }
    return callBlockout<Sketch>('render', { layout, shot, ...(outDir && { outDir }) }, steps, defaults)
  },
  async plan({ layout, out, ...steps }) {
    if (!layout) return { path: null, ok: false, error: 'Layout wird gebraucht.', faultCode: 'failed' }
    return callBlockout<{ path: string }>('plan', { layout, ...(out && { out }) }, steps, { path: null })
  },
  async concat({ videos, out }) {
    const failed = (error: string) => ({ ok: false as const, path: null, error })
    const api = blockout()
    if (!api?.concat) return failed('Diese App-Version kann Skizzen nicht zusammenfügen (App neu starten).')
    try {
      const answer = await api.concat({ videos: [...videos], ...(out && { out }) })
      return answer.ok
        ? { ok: true, path: String(answer.path) }
        : failed(String(answer.error || 'fehlgeschlagen'))
    } catch (error) {
      return failed(messageOf(error))
    }
  },
}
