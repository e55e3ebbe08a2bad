// Films in which several pictures share a recording.
import { findClip, sourceRange, type TimelineClip } from '@/common/project'
import { clipOfMedium } from '@/common/timeline'
import { extract, type Hand, medium } from './hand'

/** A recorder that ran beside the pictures from a time on, in one clip. */
function recorder(hand: Hand, id: string, start: number, duration: number, from: number) {
  const { state } = hand
  // Loaded with the first clip only. The media already there are sent along with the new one.
  if (!state().media.some((item) => item.id === 'recorder'))
    hand.do({ type: 'LOAD_MEDIA', payload: [...state().media, medium('recorder', 'audio', 90)] })
  // The track comes with the clip whose id ends in 1, so R1 has to be made before the others,
  // which go onto the same track.
  if (!findClip(state().tracks, 'R1') && id.endsWith('1'))
    hand.do({
      type: 'ADD_TRACK',
      payload: { track: { id: 'recorder', name: 'Rekorder', type: 'audio', clips: [] } },
    })
  // The range replaces that of the whole medium: from 20 with 4 s it plays 20 to 24.
  const clip: TimelineClip = {
    ...clipOfMedium(state().media.find((item) => item.id === 'recorder')!, start),
    id,
    duration,
    ...sourceRange(from, from + duration),
  }
  hand.do({ type: 'ADD_CLIP_TO_TRACK', payload: { trackId: 'recorder', clip } })
}

export const INTERVIEWS: Record<string, (hand: Hand) => void> = {
  'an interview with two sounds beside each picture'(hand) {
    // First each picture gets its own sound beside it, so that the recorder becomes the second one
    // linked to it.
    extract(hand, 'A', 'B', 'C', 'D')
    ;['A', 'B', 'C', 'D'].forEach((clipId1, i) => {
      // R1 lies at 0 and plays from 20, R2 at 4 from 30, R3 at 8 from 40 and R4 at 12 from 50.
      recorder(hand, `R${i + 1}`, i * 4, 4, 20 + i * 10)
      hand.do({ type: 'LINK_CLIPS', payload: { clipId1, clipId2: `R${i + 1}` } })
    })
  },
  'one recorder linked to four pictures'(hand) {
    recorder(hand, 'R1', 0, 16, 20)
    // One sound stands in four pairs here, so no code may expect a sound to have a single picture.
    for (const clipId1 of 'ABCD') hand.do({ type: 'LINK_CLIPS', payload: { clipId1, clipId2: 'R1' } })
  },
  'an open multicam film with its recorder'(hand) {
    recorder(hand, 'R1', 0, 4, 20)
    const payload = { name: 'Kameras', clipIds: ['A', 'B', 'R1'], syncMethod: 'markers' }
    hand.do({ type: 'CREATE_MULTICAM_SEQUENCE', payload })
    // Reads the id of the new composition from the end of the list. It must be open and recording
    // before the cuts at 1 and 3 s are sent.
    const compositionId = hand.state().compositions.at(-1)!.id
    hand.history.dispatch({ type: 'SET_ACTIVE_COMPOSITION', payload: { compositionId } })
    hand.history.dispatch({ type: 'START_MULTICAM_RECORDING' })
    hand.do({ type: 'RECORD_MULTICAM_CUT', payload: { splitTime: 1, newMediaId: 'beach', trackId: null } })
    hand.do({
      type: 'RECORD_MULTICAM_CUT',
      payload: { splitTime: 3, newMediaId: 'interview', trackId: null },
    })
  },
}
