/** Pictures are drawn before the effects that read them, and those before copies of the result. */
export type DrawingStage = 'picture' | 'effect' | 'copy'

/** Something whose picture comes later than the page's own drawing: a video, an image, an effect canvas. */
export interface LatePicture {
  clipId: string
  stage: DrawingStage
  /**
   * Gets ready what the present scene shows, and answers how to put it on the screen. An error says that
   * this clip can't be drawn.
   */
  prepare(): Promise<(() => void) | undefined> | (() => void) | undefined
}

/** A clip that an exported frame would miss. */
export class UndrawnClipError extends Error {
  readonly code = 'CLIP_NOT_DRAWN'

  constructor(
    readonly clipId: string,
    reason: string,
  ) {
    super(reason)
  }
}

const STAGES: readonly DrawingStage[] = ['picture', 'effect', 'copy']
const MOST_ROUNDS = 8

/** The one register of all that draws late. Whoever needs a whole frame waits here. */
export class LatePictures {
  private readonly pictures = new Set<LatePicture>()

  add(picture: LatePicture): () => void {
    this.pictures.add(picture)
    return () => void this.pictures.delete(picture)
  }

  /**
   * Waits until every picture of the present scene is ready, then draws them all in one task, so that the
   * screen never shows one clip of this frame beside one of the frame before. Some clips may be left out.
   */
  async settle(without?: ReadonlySet<string>): Promise<void> {
    const draws = new Map<LatePicture, (() => void) | undefined>()
    // A picture that could not be decoded, or an image that has just loaded, may bring new ones along.
    for (let round = 0; round < MOST_ROUNDS; round++) {
      const waiting = [...this.pictures].filter(
        (picture) => !draws.has(picture) && !without?.has(picture.clipId),
      )
      if (!waiting.length) break
      const ready = await Promise.all(waiting.map((picture) => picture.prepare()))
      for (const [i, picture] of waiting.entries()) draws.set(picture, ready[i])
    }
    for (const stage of STAGES)
      for (const [picture, draw] of draws) if (picture.stage === stage && this.pictures.has(picture)) draw?.()
  }
}
