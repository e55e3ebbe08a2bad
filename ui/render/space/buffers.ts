/*
 * Makes and frees the memory on the card that the scene renderer draws from and into. Meshes
 * become indexed geometry, the G-buffer holds four textures and a depth buffer of the canvas size,
 * and the shadow map is one square depth texture. Both framebuffers are unbound again after setup,
 * so the caller has to bind the one it wants to draw into.
 */
import type { MeshData } from '@/common/space'
import { createGeometry, createTexture } from '@/ui/render/gpu'

/**
 * Three numbers make a corner, so the 12 of SQUARE give 4. The order of the arrays is that of the
 * locations 0 to 2 in LAYER_VERTEX, and the 32-bit indices match UNSIGNED_INT in the draw call.
 */
export const uploadMesh = (gl: WebGL2RenderingContext, { vertices, normals, uvs = [], indices }: MeshData) =>
  createGeometry(gl, vertices.length / 3, [vertices, normals, uvs], Uint32Array.from(indices))

/** The square that shows a picture; its first row is up on the page, where y is smaller. */
export const SQUARE: MeshData = {
  vertices: [-0.5, -0.5, 0, 0.5, -0.5, 0, 0.5, 0.5, 0, -0.5, 0.5, 0],
  normals: [0, 0, 1, 0, 0, 1, 0, 0, 1, 0, 0, 1],
  uvs: [0, 0, 1, 0, 1, 1, 0, 1],
  indices: [0, 1, 2, 0, 2, 3],
}

/**
 * The size is kept to notice when the canvas has changed.
 */
export interface GBuffer {
  width: number
  height: number
  fb: WebGLFramebuffer
  textures: WebGLTexture[]
  depth: WebGLRenderbuffer
}

/** Colour, normal, depth and material of everything in view. None where the card can't draw into such numbers. */
export function createGBuffer(gl: WebGL2RenderingContext, width: number, height: number): GBuffer | null {
  // Asking for an extension also switches it on. Either one will do, as the textures hold half
  // floats.
  if (!gl.getExtension('EXT_color_buffer_float') && !gl.getExtension('EXT_color_buffer_half_float'))
    return null
  const fb = gl.createFramebuffer()
  gl.bindFramebuffer(gl.FRAMEBUFFER, fb)
  const attachments = [0, 1, 2, 3].map((i) => gl.COLOR_ATTACHMENT0 + i)
  const textures = attachments.map((attachment, i) => {
    const texture = createTexture(gl)
    gl.bindTexture(gl.TEXTURE_2D, texture)
    // Depths between two surfaces belong to neither.
    const filter = i === 0 ? gl.LINEAR : gl.NEAREST
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, i === 0 ? gl.LINEAR_MIPMAP_LINEAR : filter)
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MAG_FILTER, filter)
    // Rough mirrors read the colours from smaller pictures.
    const levels = i === 0 ? Math.floor(Math.log2(Math.max(width, height))) + 1 : 1
    // A picture of 1920 by 1080 gets 11 levels, down to a single pixel.
    gl.texStorage2D(gl.TEXTURE_2D, levels, gl.RGBA16F, width, height)
    gl.framebufferTexture2D(gl.FRAMEBUFFER, attachment, gl.TEXTURE_2D, texture, 0)
    return texture
  })
  const depth = gl.createRenderbuffer()
  gl.bindRenderbuffer(gl.RENDERBUFFER, depth)
  gl.renderbufferStorage(gl.RENDERBUFFER, gl.DEPTH_COMPONENT24, width, height)
  gl.framebufferRenderbuffer(gl.FRAMEBUFFER, gl.DEPTH_ATTACHMENT, gl.RENDERBUFFER, depth)
  // Without this only the first of the four outputs would be written.
  gl.drawBuffers(attachments)
  const isComplete = gl.checkFramebufferStatus(gl.FRAMEBUFFER) === gl.FRAMEBUFFER_COMPLETE
  gl.bindFramebuffer(gl.FRAMEBUFFER, null)
  const buffer = { width, height, fb, textures, depth }
  if (isComplete) return buffer
  deleteGBuffer(gl, buffer)
  return null
}

/**
 * Deleting a framebuffer doesn't delete what is attached to it, so each part goes separately.
 */
export function deleteGBuffer(gl: WebGL2RenderingContext, { fb, textures, depth }: GBuffer) {
  gl.deleteFramebuffer(fb)
  gl.deleteRenderbuffer(depth)
  for (const texture of textures) gl.deleteTexture(texture)
}

export const SHADOW_MAP_SIZE = 1024

export function createShadowMap(gl: WebGL2RenderingContext) {
  const texture = createTexture(gl)
  gl.bindTexture(gl.TEXTURE_2D, texture)
  gl.texStorage2D(gl.TEXTURE_2D, 1, gl.DEPTH_COMPONENT24, SHADOW_MAP_SIZE, SHADOW_MAP_SIZE)
  // Makes a read answer whether the given depth is at most the stored one, as sampler2DShadow
  // expects.
  gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_COMPARE_MODE, gl.COMPARE_REF_TO_TEXTURE)
  gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_COMPARE_FUNC, gl.LEQUAL)
  const fb = gl.createFramebuffer()
  gl.bindFramebuffer(gl.FRAMEBUFFER, fb)
  gl.framebufferTexture2D(gl.FRAMEBUFFER, gl.DEPTH_ATTACHMENT, gl.TEXTURE_2D, texture, 0)
  // The map has no colours to draw into, only depths.
  gl.drawBuffers([gl.NONE])
  gl.bindFramebuffer(gl.FRAMEBUFFER, null)
  return { fb, texture }
}
