import { useEffect } from 'react'
import type { CommandId } from '@/common/menu'
import { useRunCommand } from '@/ui/editor/commands'
import { useEditor, usePlayheadStatus } from '@/ui/editor/state'
import { useWithKey } from '@/ui/settings'
import { cx, Icon, MenuButton, PlainButton, tickItem } from '@/ui/shell/kit'
import type { ToolbarFacts } from './facts'
import { ROOMY } from './fitting'
import { PLAYBACK_RATES } from './rates'
import { ToolButton } from './ToolButton'

interface Props {
  facts: ToolbarFacts
  /** Of the whole toolbar; 0 while unknown. */
  width: number
}

export function TransportGroup({ facts, width }: Props) {
  const { playhead, dispatch } = useEditor()
  const run = useRunCommand()
  const playing = usePlayheadStatus((clock) => clock.playing)
  const rate = usePlayheadStatus((clock) => clock.speed)
  const { inPoint, outPoint, loops } = facts
  const withKey = useWithKey()
  const fits = (least: number) => width === 0 || width >= least

  useEffect(
    () => playhead.setLoop({ enabled: loops, start: inPoint, end: outPoint }),
    [playhead, loops, inPoint, outPoint],
  )

  const button = (icon: string, title: string, onClick: () => void, extra: object = {}) => (
    <ToolButton icon={icon} title={title} onClick={onClick} {...extra} />
  )
  const command = (icon: string, title: string, id: CommandId, extra?: object) =>
    button(icon, withKey(title, id), () => run(id), extra)
  const shuttle = (icon: string, title: string, id: CommandId, active: boolean) =>
    button(icon, `${withKey(title, id)} — nochmal drücken verdoppelt das Tempo`, () => run(id), { active })
  const playTitle = withKey(playing ? 'Pause' : 'Play', 'playback.play')

  return (
    <div role="toolbar" aria-label="Wiedergabe" className="flex shrink-0 items-center gap-0.5">
      {/* Ahead of the buttons, which stay under the pointer when it comes. */}
      {fits(800) && playing && rate !== 1 && (
        <span className="px-1 font-mono text-[11px] text-accent">
          {rate < 0 ? `◀◀ ${-rate}x` : `${rate}x ▶▶`}
        </span>
      )}
      {command('skip_previous', 'An den Anfang', 'playback.start')}
      {command('chevron_left', 'Ein Bild zurück', 'playback.prevFrame')}
      {fits(ROOMY) && (
        <>
          {shuttle('fast_rewind', 'Rückwärts spulen', 'playback.backward', rate < 0)}
          {command('pause', 'Spulen stoppen', 'playback.stop')}
          {shuttle('fast_forward', 'Vorwärts spulen', 'playback.forward', rate > 1)}
        </>
      )}
      {command('line_start', 'Set In Point', 'playback.setInPoint')}
      {command('line_end', 'Set Out Point', 'playback.setOutPoint')}
      {fits(ROOMY) && (
        <>
          {command('keyboard_tab_rtl', 'Go to In Point', 'playback.goToIn', { disabled: inPoint === null })}
          {command('keyboard_tab', 'Go to Out Point', 'playback.goToOut', { disabled: outPoint === null })}
        </>
      )}
      {command('backspace', 'In/Out zurücksetzen', 'playback.clearInOut', {
        disabled: inPoint === null && outPoint === null,
      })}
      <PlainButton
        label={playTitle}
        onClick={() => run('playback.play')}
        className="mx-1 flex size-9 shrink-0 items-center justify-center rounded-full bg-accent text-on-accent hover:opacity-90"
      >
        <Icon name={playing ? 'pause' : 'play'} size={22} filled />
      </PlainButton>
      {fits(ROOMY) && button('stop', 'Stopp', playhead.stop)}
      {command('chevron_right', 'Step forward 1 frame', 'playback.nextFrame')}
      {command('skip_next', 'Go to end', 'playback.end')}
      {fits(500) &&
        button(
          'repeat',
          `Loop playback: ${loops ? 'ON' : 'OFF'}`,
          () => dispatch({ type: 'TOGGLE_LOOP_PLAYBACK' }),
          { active: loops },
        )}
      {fits(ROOMY) && (
        <MenuButton
          title="Wiedergabegeschwindigkeit (ab nächster Wiedergabe)"
          menuWidth={120}
          className={cx(
            'h-7 shrink-0 rounded px-1.5 font-mono text-[11px] transition-colors',
            PLAYBACK_RATES.includes(rate) && rate !== 1
              ? 'bg-accent/15 text-accent'
              : 'text-muted hover:bg-text/8 hover:text-text',
          )}
          entries={() =>
            PLAYBACK_RATES.map((offered) =>
              tickItem(`${offered}x`, offered === rate, () => playhead.setPlaybackRate(offered)),
            )
          }
        >
          {rate > 0 ? rate : 1}x ▾
        </MenuButton>
      )}
    </div>
  )
}
