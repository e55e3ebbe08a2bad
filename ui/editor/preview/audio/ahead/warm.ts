import type { JoinedSound } from '@/common/timeline'
import { openSound, type SoundFiles } from '@/ui/render/audio'

/** Has a stretch of sounds decoded, for later. */
export function warm(files: SoundFiles, sounds: readonly JoinedSound[], from: number, to: number): void {
  for (const sound of sounds) {
    const first = Math.ceil(Math.max(from, sound.pieces[0]!.start) * files.rate)
    const last = Math.floor(Math.min(to, sound.pieces.at(-1)!.end) * files.rate) - 1
    if (last < first) continue
    openSound(files, sound)
      .then((reader) => Promise.all([reader.read(first, 1), reader.read(last, 1)]))
      // What can't be decoded is told when it is played.
      .catch(() => {})
  }
}
