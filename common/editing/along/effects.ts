import { isLikeMusic, isNamedMusic } from '../ops/voices'
import { cutaways } from './cutaways'
import { picturesUnder } from './film/pictures'
import type { Rule } from './rule'

/** Sound effects lie in the time of the film, whatever is seen there, unless somebody edits by words. */
export const effects: Rule = {
  byHand: () => undefined,
  byWords(clip, film, track) {
    const { own } = picturesUnder(clip, film.picturesAt(clip), false)
    const isMusic = isNamedMusic(clip, track) || isLikeMusic(clip, track, own !== undefined)
    return isMusic ? undefined : cutaways.byWords(clip, film, track)
  },
}
