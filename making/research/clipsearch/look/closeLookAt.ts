/*
 * Asks the vision model about a single picture and turns its answer into the boxes and counts that
 * cropping needs. Without an address, a model or a reader for pictures it gives null before
 * anything is asked.
 */
import { unlessStopped } from '@/making/model'
import type { WebSearchDeps } from '../deps/types'
import { printedBoxes } from '../fit/printed'
import { principlesHead } from '../rank'
import type { PickedMedia } from '../types'
import { parseCloseLook } from './parse'
import { CLOSE_LOOK_SCHEMA, closeLookPrompt } from './prompts'

export type PictureLook = Pick<PickedMedia, 'marks' | 'subjectBox' | 'keepBox' | 'graphic' | 'textWords'>

/** Where things are in a picture that no search has looked at; null when nobody can tell. */
export async function closeLookAt(
  picture: { thumbnail?: string | null; url?: string | null; title?: string },
  { askVision, readPicture }: Pick<WebSearchDeps, 'askVision' | 'readPicture'>,
  principles = '',
): Promise<PictureLook | null> {
  const address = picture.thumbnail || picture.url
  if (!address || !askVision || !readPicture) return null
  try {
    const url = await readPicture(address)
    const prompt = closeLookPrompt({ kind: 'picture', title: picture.title ?? '' }, '[img]')
    const options = { format: CLOSE_LOOK_SCHEMA }
    // The key sent with the picture has to be the one parseCloseLook gets, since an answer in rows
    // is searched by it.
    const { answer } = await askVision(principlesHead(principles) + prompt, [{ key: 'c1', url }], options)
    const look = parseCloseLook(answer, 'c1')
    if (!look) return null
    const { subjectBox = null, keepBox = null, graphic = false, textWords = null } = look
    // Here marks holds the text box as well as the logos, so a crop avoids both.
    return { marks: printedBoxes(look), subjectBox, keepBox, graphic, textWords }
  } catch (error) {
    return unlessStopped(null, '[webClipSearch] close look at a stock picture:')(error)
  }
}
