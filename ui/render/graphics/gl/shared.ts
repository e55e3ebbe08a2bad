import { GlCompositor } from './glCompositor'

let shared: GlCompositor | null | undefined

/** Without a real card, a plain canvas is faster than an imitation of one. */
function hasGraphicsCard(): boolean {
  const gl = new OffscreenCanvas(1, 1).getContext('webgl2')
  if (!gl) return false
  const info = gl.getExtension('WEBGL_debug_renderer_info')
  const name = String(gl.getParameter(info?.UNMASKED_RENDERER_WEBGL ?? gl.RENDERER))
  gl.getExtension('WEBGL_lose_context')?.loseContext()
  return !/swiftshader|llvmpipe|software/i.test(name)
}

/** The one compositor on the graphics card; none where there is no card or after it has failed. */
export function sharedGlCompositor(): GlCompositor | null {
  if (shared === undefined)
    try {
      shared = hasGraphicsCard() ? new GlCompositor() : null
    } catch (error) {
      disableGl(error)
    }
  if (shared?.isLost) disableGl('context lost')
  return shared ?? null
}

export function disableGl(reason: unknown): void {
  console.warn('graphics: drawing without the graphics card', reason)
  shared = null
}
