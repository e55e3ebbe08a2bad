import { useEffect } from 'react'
import { timelineEnd } from '@/common/timeline'
import { useEditor, usePlayheadStatus } from '@/ui/editor/state'
import { useWithKey } from '@/ui/settings'
import { cx, Icon, IconButton, MenuButton } from '@/ui/shell/kit'
import type { ToolbarFacts } from './facts'
import { ROOMY } from './fitting'
import { PLAYBACK_RATES, stepFrames, togglePlayback } from './transport'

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
  const withKey = useWithKey()
  const fits = (least: number) => width === 0 || width >= least

  useEffect(
    () => playhead.setLoop({ enabled: loops, start: inPoint, end: outPoint }),
    [playhead, loops, inPoint, outPoint],
  )

  const button = (icon: string, title: string, onClick: () => void, extra: object = {}) => (
    <IconButton size="xs" iconSize={17} icon={icon} title={title} onClick={onClick} {...extra} />
  )
  const goTo = (time: number) => {
    playhead.seek(time)
    editor.zoom.bringIntoView(time)
  }
  const playTitle = withKey(playing ? 'Pause' : 'Play', 'playback.play')

  return (
    <div role="toolbar" aria-label="Wiedergabe" className="flex shrink-0 items-center gap-0.5">
      {button('skip_previous', withKey('An den Anfang', 'playback.start'), () => goTo(0))}
      {button('chevron_left', withKey('Ein Bild zurück', 'playback.prevFrame'), () => stepFrames(editor, -1))}
      {fits(ROOMY) && (
        <>
          {button(
            'fast_rewind',
            `${withKey('Rückwärts spulen', 'playback.backward')} — nochmal drücken verdoppelt das Tempo`,
            playhead.shuttleReverse,
            { active: rate < 0 },
          )}
          {button('pause', withKey('Spulen stoppen', 'playback.stop'), () => {
            playhead.shuttleStop()
            playhead.pause()
          })}
          {button(
            'fast_forward',
            `${withKey('Vorwärts spulen', 'playback.forward')} — nochmal drücken verdoppelt das Tempo`,
            playhead.shuttleForward,
            { active: rate > 1 },
          )}
        </>
      )}
      {button('line_start', withKey('Set In Point', 'playback.setInPoint'), () =>
        dispatch({ type: 'SET_TIMELINE_IN', payload: { time: playhead.getEditTime() } }),
      )}
      {button('line_end', withKey('Set Out Point', 'playback.setOutPoint'), () =>
        dispatch({ type: 'SET_TIMELINE_OUT', payload: { time: playhead.getEditTime() } }),
      )}
      {fits(ROOMY) && (
        <>
          {button(
            'keyboard_tab_rtl',
            withKey('Go to In Point', 'playback.goToIn'),
            () => playhead.seek(inPoint ?? 0),
            {
              disabled: inPoint === null,
            },
          )}
          {button(
            'keyboard_tab',
            withKey('Go to Out Point', 'playback.goToOut'),
            () => playhead.seek(outPoint ?? 0),
            {
              disabled: outPoint === null,
            },
          )}
        </>
      )}
      {(inPoint !== null || outPoint !== null) &&
        button('backspace', withKey('In/Out zurücksetzen', 'playback.clearInOut'), () =>
          dispatch({ type: 'CLEAR_TIMELINE_IN_OUT' }),
        )}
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
      {button('chevron_right', withKey('Step forward 1 frame', 'playback.nextFrame'), () =>
        stepFrames(editor, 1),
      )}
      {button('skip_next', withKey('Go to end', 'playback.end'), () => goTo(timelineEnd(getState().tracks)))}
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
