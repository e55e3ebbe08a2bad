import { mean, messageOf } from '@/common/basics'
import { findMusic, type MusicDeps } from '@/making/music'
import type { Music } from '@/making/script'
import { madeSeconds } from '../commit/material'
import type { AutoStep } from '../deps'
import { factsOf } from '../facts'
import type { AutoVideoManifest } from '../records'
import { linesToSpeak } from '../speech/lines'

/** What the library knows; the first word that a mood has is taken. */
const MOODS =
  'orchestral cinematic epic ambient acoustic piano electronic classical dramatic dark suspense medieval folk jazz rock pop upbeat calm sad happy'.split(
    ' ',
  )

export const musicSearchWord = (mood: string): string =>
  MOODS.find((word) => new RegExp(`(?<![\\p{L}\\p{N}])${word}`, 'u').test(mood.toLowerCase())) ?? 'cinematic'

/** How many dB it lies under the voice. */
const UNDER_DB: Readonly<Record<Music['intensity'], number>> = { low: 24, mid: 18, high: 14 }
/** Where nobody speaks, it is as loud as a voice would be. */
const ALONE_LUFS = -18
/** Speakers keep their loudness: a few lines tell it. */
const LINES_MEASURED = 5

/** How loud the voice is, in LUFS; null when nobody speaks or nobody can tell. */
async function voiceLoudness(
  { assets }: Pick<AutoVideoManifest, 'assets'>,
  { measureLufs }: MusicDeps,
): Promise<number | null> {
  const lines = Object.values(assets.lines)
    .flatMap(({ path, durationS }) => (path && durationS ? [{ path, durationS }] : []))
    .sort((a, b) => b.durationS - a.durationS)
    .slice(0, LINES_MEASURED)
  if (!measureLufs || lines.length === 0) return null
  const levels = await Promise.all(
    lines.map(({ path, durationS }) => measureLufs(path, { startS: 0, endS: durationS }).catch(() => null)),
  )
  const heard = levels.filter((level) => level !== null)
  return heard.length > 0 ? mean(heard) : null
}

/** Finds music for the film; it gets onto the timeline together with the clips. */
export const music: AutoStep = {
  id: 'music',
  label: () => 'Musik wird gesucht',
  async run(run, { music: library, projectPath, tell, hasKey }, ctl) {
    const { brief, storyboard, mix } = run
    const wanted = storyboard?.music
    const { engine } = factsOf(run)
    // Who names music wants some, also where the script has none.
    const isWanted = brief.musicWord ?? wanted?.present
    if (!library || !isWanted || run.music || engine.nativeAudio || engine.ownSound) return {}
    const search = brief.musicWord || mix?.musicWord || musicSearchWord(wanted?.mood ?? '')
    try {
      if (!hasKey('jamendo')) throw new Error('Für Jamendo ist kein Schlüssel eingetragen')
      const isAlone = linesToSpeak(run).length === 0
      const request = {
        search,
        instrumental: true,
        startS: 0,
        endS: madeSeconds(run),
        underDb: isAlone ? 0 : (UNDER_DB[wanted?.intensity ?? 'mid'] ?? UNDER_DB.mid),
        voiceLufs: isAlone ? ALONE_LUFS : await voiceLoudness(run, library),
        clipName: 'Musik',
      }
      const deps = { ...library, signal: ctl.signal }
      const { track, medium, clips, volume } = await findMusic({ request, projectPath, deps })
      const { title, artist = '' } = track
      tell({
        phase: 'warning',
        level: 'info',
        message: `Musik: „${title || search}“ (${search}) liegt unter dem Video.`,
      })
      return { music: { search, title, artist, volume, bed: { medium, clips } } }
    } catch (error) {
      ctl.throwIfStopped()
      const message = `Musik („${search}“) nicht gefunden: ${messageOf(error)} — das Video bleibt ohne Musik.`
      tell({ phase: 'warning', message })
      return {}
    }
  },
}
