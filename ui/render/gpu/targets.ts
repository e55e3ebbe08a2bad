/*
 * Creates, fills and frees the WebGL objects that drawing needs: textures, targets to draw into
 * and triangle geometry. Targets build on plain textures, and the quad is a geometry of four
 * corners. Functions that bind a texture, framebuffer or vertex array leave that binding empty
 * rather than restoring the earlier one, so callers must bind their own again. Whoever creates an
 * object also has to free it.
 */
import type { TexturePixels, TextureSource } from './types'

/** A picture to draw into. */
export interface RenderTarget {
  fb: WebGLFramebuffer
  texture: WebGLTexture
}

export function createTexture(gl: WebGL2RenderingContext): WebGLTexture {
  const texture = gl.createTexture()
  gl.bindTexture(gl.TEXTURE_2D, texture)
  // The default filter expects mipmaps, and without them the texture would read as black.
  gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, gl.LINEAR)
  gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MAG_FILTER, gl.LINEAR)
  gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_S, gl.CLAMP_TO_EDGE)
  gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_T, gl.CLAMP_TO_EDGE)
  gl.bindTexture(gl.TEXTURE_2D, null)
  return texture
}

/**
 * `ImageData` has `data` too, but WebGL takes it directly as a picture.
 */
const isPixels = (source: TextureSource): source is TexturePixels =>
  'data' in source && !(source instanceof ImageData)

/** Gives a texture a picture, with storage of the picture's own size. */
export function fillTexture(gl: WebGL2RenderingContext, texture: WebGLTexture, source: TextureSource) {
  const { TEXTURE_2D, RGBA, UNSIGNED_BYTE } = gl
  gl.bindTexture(TEXTURE_2D, texture)
  if (isPixels(source)) {
    const { width, height, data } = source
    // Offset and length matter when the pixels are only part of a larger buffer.
    const bytes = new Uint8Array(data.buffer, data.byteOffset, data.byteLength)
    gl.texImage2D(TEXTURE_2D, 0, RGBA, width, height, 0, RGBA, UNSIGNED_BYTE, bytes)
  } else gl.texImage2D(TEXTURE_2D, 0, RGBA, RGBA, UNSIGNED_BYTE, source)
  gl.bindTexture(TEXTURE_2D, null)
}

export function createTarget(gl: WebGL2RenderingContext, width: number, height: number): RenderTarget {
  const texture = createTexture(gl)
  gl.bindTexture(gl.TEXTURE_2D, texture)
  // Null reserves storage without uploading a picture; WebGL starts it as transparent black.
  gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA8, width, height, 0, gl.RGBA, gl.UNSIGNED_BYTE, null)
  const fb = gl.createFramebuffer()
  gl.bindFramebuffer(gl.FRAMEBUFFER, fb)
  gl.framebufferTexture2D(gl.FRAMEBUFFER, gl.COLOR_ATTACHMENT0, gl.TEXTURE_2D, texture, 0)
  const status = gl.checkFramebufferStatus(gl.FRAMEBUFFER)
  // An incomplete target is only logged and still returned.
  if (status !== gl.FRAMEBUFFER_COMPLETE) console.error('[GLRenderer] Framebuffer incomplete:', status)
  gl.bindFramebuffer(gl.FRAMEBUFFER, null)
  gl.bindTexture(gl.TEXTURE_2D, null)
  return { fb, texture }
}

/**
 * Null is fine here, as WebGL ignores deleting null.
 */
export function deleteTarget(gl: WebGL2RenderingContext, target: RenderTarget | null) {
  gl.deleteFramebuffer(target?.fb ?? null)
  gl.deleteTexture(target?.texture ?? null)
}

export interface Geometry {
  vao: WebGLVertexArrayObject
  count: number
  dispose(): void
}

/** Triangles between corners; shaders read of each corner its part of every list, by the list's location. */
export function createGeometry(
  gl: WebGL2RenderingContext,
  corners: number,
  lists: readonly ArrayLike<number>[],
  indices: Uint16Array<ArrayBuffer> | Uint32Array<ArrayBuffer>,
): Geometry {
  const vao = gl.createVertexArray()
  const buffers: WebGLBuffer[] = []
  const fill = (target: GLenum, data: AllowSharedBufferSource) => {
    const buffer = gl.createBuffer()
    buffers.push(buffer)
    gl.bindBuffer(target, buffer)
    gl.bufferData(target, data, gl.STATIC_DRAW)
  }
  gl.bindVertexArray(vao)
  for (const [location, list] of lists.entries()) {
    // An empty list still uses up its location, so the later lists keep theirs.
    if (!list.length) continue
    fill(gl.ARRAY_BUFFER, list instanceof Float32Array ? list : Float32Array.from(list))
    gl.enableVertexAttribArray(location)
    // Numbers per corner follow from the length: 8 numbers for 4 corners make 2 each. The result
    // must be a whole number from 1 to 4.
    gl.vertexAttribPointer(location, list.length / corners, gl.FLOAT, false, 0, 0)
  }
  // The vertex array remembers the index buffer, so this has to happen while it is bound.
  fill(gl.ELEMENT_ARRAY_BUFFER, indices)
  gl.bindVertexArray(null)
  const dispose = () => {
    gl.deleteVertexArray(vao)
    for (const buffer of buffers) gl.deleteBuffer(buffer)
  }
  return { vao, count: indices.length, dispose }
}

/** The whole picture. Upright quads cancel the base vertex shader's turn of the rows. */
export function createQuad(gl: WebGL2RenderingContext, isUpright: boolean): Geometry {
  // Upright gives the bottom corners row 1 and the top ones row 0; otherwise it is the reverse.
  const [low, high] = isUpright ? [1, 0] : [0, 1]
  const corners = [-1, -1, 1, -1, -1, 1, 1, 1]
  const places = [0, low, 1, low, 0, high, 1, high]
  return createGeometry(gl, 4, [corners, places], Uint16Array.of(0, 1, 2, 2, 1, 3))
}
