import { getOrMake } from '@/common/basics'
import type { FrameRecipe, StillGround } from '@/common/export'
import type { StillLayer } from './still'

/** Marks of photographs begin behind those of any film's frames. */
export const FIRST_MARK = 1 << 23
const FIRST_EXPECTED_MARK = FIRST_MARK + (1 << 21)
/** Marks of colours and shapes. */
export const FIRST_LOOK_MARK = FIRST_MARK + (1 << 22)
/** What is to be seen for less is drawn: a further encoder must be worth it. */
export const LEAST_FRAMES = 24
/** A film's first parts need no more. */
const MOST_EXPECTED = 6

interface Camera {
  ask(question: string): Promise<unknown>
  look(mark: number): Promise<StillLayer | null>
}

/** Photographs what stands still in a frame, alone, on black and on white. */
export async function photographStill({ ask, look }: Camera, frame: number, firstMark: number) {
  let layer: StillLayer | null = null
  for (const [i, ground] of (['black', 'white'] satisfies StillGround[]).entries()) {
    const mark = firstMark + i
    await ask(`__exporter.showStill(${JSON.stringify({ frame, ground, mark })})`)
    layer = await look(mark)
  }
  return layer!
}

/** Photographs what stands still for a while in the first frames, by its name in their recipes. */
export async function photographExpected(
  camera: Camera,
  recipes: readonly (FrameRecipe | null)[],
): Promise<Map<string, StillLayer>> {
  const frames = new Map<string, number[]>()
  for (const [frame, recipe] of recipes.entries())
    if (typeof recipe?.still === 'string') {
      getOrMake(frames, recipe.still, () => []).push(frame)
    }
  const photographs = new Map<string, StillLayer>()
  for (const [name, [first, ...others]] of frames) {
    if (photographs.size === MOST_EXPECTED) break
    if (others.length + 1 < LEAST_FRAMES) continue
    const mark = FIRST_EXPECTED_MARK + 2 * photographs.size
    photographs.set(name, await photographStill(camera, first!, mark))
  }
  if (photographs.size > 0) await camera.ask('__exporter.showStill(null)')
  return photographs
}
