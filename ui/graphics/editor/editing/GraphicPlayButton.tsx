/*
 * Renders the play and pause button, which follows the playhead's status from the context and
 * passes clicks to togglePlayback.
 */
import { useContext, useSyncExternalStore } from 'react'
import type { GraphicCompBody } from '@/common/graphics'
import { PlayheadContext } from '@/ui/editor/state'
import { IconButton } from '@/ui/shell/kit'
import { togglePlayback } from './playback'

/**
 * Stands in for subscribing when there is no playhead. Being defined once, it stays the same
 * function between renders, so React doesn't subscribe again each time.
 */
const never = () => () => {}

export function GraphicPlayButton({ comp }: { comp: GraphicCompBody | null }) {
  const playhead = useContext(PlayheadContext)
  const playing = useSyncExternalStore(playhead?.subscribeStatus ?? never, () => playhead?.playing ?? false)
  return (
    <IconButton
      icon={playing ? 'pause' : 'play_arrow'}
      size="xs"
      title={`${playing ? 'Pause' : 'Abspielen'} (Leertaste)`}
      aria-label={playing ? 'Pause' : 'Abspielen'}
      aria-pressed={playing}
      onClick={() => togglePlayback(playhead, comp)}
    />
  )
}
