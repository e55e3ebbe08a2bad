import { actionWith, isDrawnLow, isDuckedOnly, spokenFor } from '@/common/editing'
import { clipIs, type TimelineTrack } from '@/common/project'
import type { AgentTool } from '../../types'
import { clampToRange, listed, refuse, trackNamed, withWarnings } from '../input'

/** Loudness and seconds of a common duck; the amount takes 70 percent away. */
const SETTINGS = {
  amount_db: { min: -60, max: 0, usual: -10.5 },
  attack: { min: 0.01, max: 1, usual: 0.1 },
  release: { min: 0.01, max: 2, usual: 0.3 },
} as const

const field = (what: string, { min, max, usual }: (typeof SETTINGS)[keyof typeof SETTINGS]) =>
  ({ type: 'number', description: `${what}, ${min}..${max}. Default ${usual}.` }) as const

export const applyDucking: AgentTool = {
  name: 'apply_ducking',
  description:
    'Auto-ducking: lower the music track wherever the dialogue track has clips, by writing volume keyframes onto every clip of the music track (replacing their existing volume keyframes). Where only some clips of that track speak, set their role to dialogue with set_audio_role first: the music then gives way to them alone, by itself.',
  input: {
    dialog_track_id: {
      type: 'array',
      items: { type: 'string' },
      description: 'Track holding the speech. Several microphones: all of their tracks in one call.',
    },
    music_track_id: { type: 'string', description: 'Track to lower.' },
    amount_db: field('Attenuation in dB', SETTINGS.amount_db),
    attack: field('Fade-down time in seconds', SETTINGS.attack),
    release: field('Fade-up time in seconds', SETTINGS.release),
  },
  required: ['dialog_track_id', 'music_track_id'],
  changes: true,
  run(project, input) {
    const state = project.state()
    const dialogue: TimelineTrack[] = input.dialog_track_id.map((id: string) => trackNamed(state, id))
    const music = trackNamed(state, input.music_track_id)
    const [dialogTrackId, musicTrackId] = [dialogue.map(({ id }) => id), music.id]
    if (dialogue.includes(music)) refuse('dialog_track_id and music_track_id must be different tracks')
    const heard = spokenFor(state, { dialogTrackId })
    if (heard.length === 0)
      refuse(`dialogue track ${listed(dialogTrackId)} has no (unmuted) clips to duck under`)
    const speaking = heard.filter(({ props }) => props?.isSpeech)
    const sounds = music.clips.filter((clip) => clipIs(clip, 'heard'))
    if (sounds.length === 0) refuse(`music track ${musicTrackId} has no clips that are heard`)

    const notes: string[] = []
    const read = (name: keyof typeof SETTINGS) => {
      const { usual, ...range } = SETTINGS[name]
      const value = input[name] ?? usual
      const isGain = name === 'amount_db' && value > 0
      if (isGain) notes.push(`amount_db is an attenuation — using -${value}`)
      return clampToRange(isGain ? -value : value, name, range, notes)
    }
    const [duckAmount, attack, release] = [read('amount_db'), read('attack'), read('release')]
    const isPart = speaking.length > 0 && speaking.length < heard.length
    // Drawn for these alone, it would be loud under all others that are marked.
    const hears = sounds.some((clip) => clip.props?.isDuckable && !isDrawnLow(clip))
    if (isPart || (speaking.length > 0 && hears)) {
      const percent = Math.round(100 * (1 - 10 ** (duckAmount / 20)))
      const props = { isDuckable: true, duckAmount: percent, duckAttack: attack, duckRelease: release }
      const playing = sounds.filter(({ props }) => !props?.isSpeech)
      if (playing.length === 0)
        refuse(
          `all sounds of track ${musicTrackId} are marked as dialogue — say with set_audio_role which of them are music`,
        )
      project.apply(playing.map(({ id: clipId }) => actionWith('UPDATE_CLIP_PROPS', { clipId, props })))
      if (isPart)
        notes.push(
          `only ${listed(speaking.map(({ id }) => id))} of track ${listed(dialogTrackId)} speaks: the music gives way to what is marked as dialogue, not to the whole track`,
        )
    } else {
      const redrawn = sounds.filter((clip) => clip.keyframes?.volume?.length && !isDuckedOnly(clip))
      if (redrawn.length > 0)
        notes.push(
          `the volume that was drawn for ${listed(redrawn.map(({ id }) => id))} before is gone — set it again if it is still wanted`,
        )
      const params = { duckAmount, attack, release, holdTime: 0.3 }
      project.apply([{ type: 'APPLY_AUDIO_DUCKING', payload: { dialogTrackId, musicTrackId, params } }])
    }
    return {
      dialog_track_id: listed(dialogTrackId),
      music_track_id: musicTrackId,
      amount_db: duckAmount,
      attack,
      release,
      ...withWarnings(notes),
    }
  },
}
