/*
 * Holds the settings and the texture of one particle clip and draws its particles on a canvas. The
 * places and looks for a time come from `particlesAt`; `renderToCanvas` adds perspective and
 * paints either the texture or a traced shape. The texture, loaded in the background, is the only
 * thing that changes after construction, so whoever needs it in the first picture must wait for
 * `ready`.
 */
import { type Particle, particlesAt } from './particles'
import { completeEmitter, type ParticleEmitter } from './settings'

type Context = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D

const LINE_WIDTH = 0.2

/**
 * Traces around 0, 0, so the context must be moved and turned beforehand. Names it doesn't know
 * become circles.
 */
function traceShape(context: Context, shape: string, size: number) {
  context.beginPath()
  if (shape === 'square') context.rect(-size / 2, -size / 2, size, size)
  else if (shape === 'line') context.rect(-size / 2, (-size * LINE_WIDTH) / 2, size, size * LINE_WIDTH)
  else if (shape === 'triangle')
    for (let k = 0; k < 3; k++) {
      const angle = ((120 * k - 90) * Math.PI) / 180
      context.lineTo((Math.cos(angle) * size) / 2, (Math.sin(angle) * size) / 2)
    }
  else if (shape === 'star')
    for (let k = 0; k < 10; k++) {
      // Even corners are the five tips, odd ones the notches at half their distance.
      const radius = k % 2 ? size / 4 : size / 2
      const angle = ((36 * k - 90) * Math.PI) / 180
      context.lineTo(Math.cos(angle) * radius, Math.sin(angle) * radius)
    }
  else context.arc(0, 0, size / 2, 0, 2 * Math.PI)
  context.closePath()
}

/** The particles of one shape clip. */
export class ParticleSystem {
  readonly #emitter: ParticleEmitter
  #texture: HTMLImageElement | null = null
  #textureUrl: string | null = null
  /** Done when the texture can be drawn or has failed; a film waits for it. */
  ready: Promise<void> = Promise.resolve()

  constructor(settings?: Partial<ParticleEmitter>) {
    this.#emitter = completeEmitter(settings)
    this.setTextureUrl(this.#emitter.textureUrl)
  }

  /** Particles keep their shapes until the picture is there. */
  setTextureUrl(url: string | null): void {
    if (url === this.#textureUrl) return
    this.#textureUrl = url
    this.#texture = null
    this.ready = url ? this.#loadTexture(url) : Promise.resolve()
  }

  async #loadTexture(url: string) {
    const picture = new Image()
    // Has to be set before `src`, which starts the request; without it a picture from another
    // origin would taint the canvas and its pixels could not be read.
    picture.crossOrigin = 'anonymous'
    picture.src = url
    try {
      await picture.decode()
      // Another address may have been set during decoding; a late picture must not replace the
      // newer one.
      if (url === this.#textureUrl) this.#texture = picture
    } catch {
      console.warn('[ParticleSystem] Failed to load texture:', url)
    }
  }

  getParticlesAtTime(time: number): Particle[] {
    return particlesAt(this.#emitter, time)
  }

  renderToCanvas(
    context: Context,
    time: number,
    originX: number,
    originY: number,
    camera: { focalLength?: number; centerX?: number; centerY?: number } = {},
  ): void {
    const { focalLength, centerX = originX, centerY = originY } = camera
    for (const particle of this.getParticlesAtTime(time)) {
      const zoom = focalLength && particle.z !== 0 ? focalLength / (focalLength + particle.z) : 1
      // Skips particles at or behind the camera: with a focal length of 500, a depth of -500 gives
      // Infinity and -600 a negative zoom.
      if (!(zoom > 0 && Number.isFinite(zoom))) continue
      const size = particle.size * zoom
      context.save()
      // Multiplies, so that an opacity set by the caller still holds.
      context.globalAlpha *= particle.opacity
      context.translate(
        centerX + (originX + particle.x - centerX) * zoom,
        centerY + (originY + particle.y - centerY) * zoom,
      )
      context.rotate((particle.rotation * Math.PI) / 180)
      if (this.#texture) context.drawImage(this.#texture, -size / 2, -size / 2, size, size)
      else {
        context.fillStyle = particle.color
        traceShape(context, particle.shape, size)
        context.fill()
      }
      context.restore()
    }
  }
}
