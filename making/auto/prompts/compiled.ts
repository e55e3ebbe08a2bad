import { fnv1aHash32 } from '@/common/hash'
import type { Seen } from './seen'

/** What an engine gets for one picture or clip. */
export interface CompiledShotPrompt {
  prompt: string
  /** Things that must not be seen, separated by commas. */
  negative: string
  seed: number
}

/** A rerun repeats its first takes; the order of the people doesn't count. */
export const shotSeed = (storyboardId: string, entityIds: readonly string[], suffix = ''): number =>
  fnv1aHash32(
    [storyboardId, [...entityIds].sort().join('|'), suffix].filter((part, at) => at < 2 || part).join('::'),
  )

/** Each take of a clip has its own. */
export const clipSeed = ({ storyboard, shot }: Seen, attempt: number): number =>
  shotSeed(storyboard.id, shot.entityIds, shot.id + (attempt > 0 ? `#${attempt}` : ''))
