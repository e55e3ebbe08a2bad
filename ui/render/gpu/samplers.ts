/*
 * Keeps one texture per sampler name and chooses what a pass reads. `set` makes a texture at a
 * name's first picture and refills it afterwards; `bind` prefers the caller's textures, then
 * filled ones from here. `dispose` deletes the textures made here, not those that callers hand to
 * `bind`.
 */
import type { Program } from './program'
import { createTexture, fillTexture } from './targets'
import type { TextureSource } from './types'

/** The pictures behind the samplers of all passes, by the samplers' names. */
export class Samplers {
  private readonly pictures = new Map<string, { texture: WebGLTexture; isFilled: boolean }>()
  /**
   * One pixel of zeros, bound where a sampler has no picture; the `u_has…` flag is false then.
   */
  private readonly noPicture: WebGLTexture

  constructor(private readonly gl: WebGL2RenderingContext) {
    this.noPicture = createTexture(gl)
    fillTexture(gl, this.noPicture, { width: 1, height: 1, data: new Uint8ClampedArray(4) })
  }

  set(sampler: string, source: TextureSource | null | undefined) {
    let picture = this.pictures.get(sampler)
    if (!picture) {
      if (!source) return
      this.pictures.set(sampler, (picture = { texture: createTexture(this.gl), isFilled: false }))
    }
    // Without a source the texture is kept for later pictures, and this flag alone stops `bind`
    // from using the old one.
    picture.isFilled = Boolean(source)
    if (source) fillTexture(this.gl, picture.texture, source)
  }

  /** For one pass of a program; `textures` go first. A shader reads from `u_has…` whether there is one. */
  bind(program: Program, textures: Readonly<Record<string, WebGLTexture>>) {
    for (const [i, name] of program.samplers.entries()) {
      const picture = this.pictures.get(name)
      const texture = textures[name] ?? (picture?.isFilled ? picture.texture : null)
      program.texture(name, 1 + i, texture ?? this.noPicture)
      // `u_mask` becomes `u_hasMask`.
      const has = name.replace(/^u_(.)/, (_, first: string) => `u_has${first.toUpperCase()}`)
      program.int(has, Boolean(texture))
    }
  }

  dispose() {
    for (const { texture } of this.pictures.values()) this.gl.deleteTexture(texture)
    this.pictures.clear()
    this.gl.deleteTexture(this.noPicture)
  }
}
