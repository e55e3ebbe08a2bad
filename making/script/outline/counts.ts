import type { StorySpine } from '../kinds'

const SECONDS_PER_SCENE = 35

export const sceneCountFor = (targetSeconds: number, spine?: StorySpine | null): number =>
  Math.max(3, Math.round(targetSeconds / SECONDS_PER_SCENE), spine?.mustCover.length ?? 0)

/** More scenes than asked for are fine where every one of them is a part of the spine. */
export const sceneCountMaxFor = (count: number, spine?: StorySpine | null): number =>
  spine?.mustCover.length === count ? Math.max(count, spine.order.length) : count

/** A shorter film may stay where it is. */
const SHORT_SECONDS = 30

/** The fewest places that keep a film from standing still. */
export const minPlacesFor = (sceneCount: number, targetSeconds = Number.POSITIVE_INFINITY): number =>
  targetSeconds < SHORT_SECONDS ? 1 : Math.max(1, Math.min(sceneCount, sceneCount >= 4 ? 3 : 2))

/** Steps of a list in the spine that so many scenes can hold. */
export const maxStepsFor = (sceneCount: number): number => Math.max(2, sceneCount - 1)
