import { useEffect } from 'react'
import { timelineEnd } from '@/common/timeline'
import { useEditor, usePlayheadStatus } from '@/ui/editor/state'
import { cx, Icon, IconButton, MenuButton } from '@/ui/shell/kit'
import type { ToolbarFacts } from './facts'
import { ROOMY } from './fitting'
import { PLAYBACK_RATES, setOutPoint, stepFrames, togglePlayback } from './transport'

interface Props {
  facts: ToolbarFacts
  /** Of the whole toolbar; 0 while unknown. */
  width: number
}

export function TransportGroup({ facts, width }: Props) {
  const editor = useEditor()
  const { playhead, dispatch, getState } = editor
  const playing = usePlayheadStatus((clock) => clock.playing)
  const rate = usePlayheadStatus((clock) => clock.playbackRate)
  const { inPoint, outPoint, loops } = facts
  const fits = (least: number) => width === 0 || width >= least

  useEffect(
    () => playhead.setLoop({ enabled: loops, start: inPoint, end: outPoint }),
    [playhead, loops, inPoint, outPoint],
  )

  const button = (icon: string, title: string, onClick: () => void, extra: object = {}) => (
    <IconButton size="xs" iconSize={17} icon={icon} title={title} onClick={onClick} {...extra} />
  )
  const playTitle = playing ? 'Pause (Space)' : 'Play (Space)'

  return (
    <div role="toolbar" aria-label="Wiedergabe" className="flex shrink-0 items-center gap-0.5">
      {button('skip_previous', 'An den Anfang (Pos1)', () => playhead.seek(0))}
      {button('chevron_left', 'Ein Bild zurück (Links)', () => stepFrames(editor, -1))}
      {fits(ROOMY) && (
        <>
          {button(
            'fast_rewind',
            'Rückwärts spulen (J) — nochmal drücken verdoppelt das Tempo',
            playhead.shuttleReverse,
            { active: rate < 0 },
          )}
          {button('pause', 'Spulen stoppen (K)', () => {
            playhead.shuttleStop()
            playhead.pause()
          })}
          {button(
            'fast_forward',
            'Vorwärts spulen (L) — nochmal drücken verdoppelt das Tempo',
            playhead.shuttleForward,
            { active: rate > 1 },
          )}
        </>
      )}
      {button('line_start', 'Set In Point (I)', () =>
        dispatch({ type: 'SET_TIMELINE_IN', payload: { time: playhead.getTime() } }),
      )}
      {button('line_end', 'Set Out Point (O)', () => setOutPoint(editor))}
      {fits(ROOMY) && (
        <>
          {button('keyboard_tab_rtl', 'Go to In Point (Shift+I)', () => playhead.seek(inPoint ?? 0), {
            disabled: inPoint === null,
          })}
          {button('keyboard_tab', 'Go to Out Point (Shift+O)', () => playhead.seek(outPoint ?? 0), {
            disabled: outPoint === null,
          })}
        </>
      )}
      {(inPoint !== null || outPoint !== null) &&
        button('backspace', 'In/Out zurücksetzen (Alt+X)', () => dispatch({ type: 'CLEAR_TIMELINE_IN_OUT' }))}
      <button
        type="button"
        title={playTitle}
        aria-label={playTitle}
        onClick={() => togglePlayback(editor)}
        className="mx-1 flex size-9 shrink-0 items-center justify-center rounded-full bg-accent text-on-accent hover:opacity-90"
      >
        <Icon name={playing ? 'pause' : 'play'} size={22} filled />
      </button>
      {fits(ROOMY) && button('stop', 'Stopp', playhead.stop)}
      {button('chevron_right', 'Step forward 1 frame (Right)', () => stepFrames(editor, 1))}
      {button('skip_next', 'Go to end (End)', () => playhead.seek(timelineEnd(getState().tracks)))}
      {fits(500) &&
        button(
          'repeat',
          `Loop playback: ${loops ? 'ON' : 'OFF'}`,
          () => dispatch({ type: 'TOGGLE_LOOP_PLAYBACK' }),
          { active: loops, 'aria-pressed': loops },
        )}
      {fits(800) && playing && rate !== 1 && (
        <span className="px-1 font-mono text-[11px] text-accent">
          {rate < 0 ? `◀◀ ${-rate}x` : `${rate}x ▶▶`}
        </span>
      )}
      {fits(ROOMY) && (
        <MenuButton
          title="Wiedergabegeschwindigkeit (ab nächster Wiedergabe)"
          icon={undefined}
          menuWidth={120}
          active={PLAYBACK_RATES.includes(rate) && rate !== 1}
          className="h-7! w-auto! rounded! px-1.5"
          entries={() =>
            PLAYBACK_RATES.map((offered) => ({
              label: `${offered}x`,
              checked: offered === rate,
              onSelect: () => playhead.setPlaybackRate(offered),
            }))
          }
        >
          <span className={cx('font-mono text-[11px]')}>{rate > 0 ? rate : 1}x ▾</span>
        </MenuButton>
      )}
    </div>
  )
}
