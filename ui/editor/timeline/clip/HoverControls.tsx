import { useEffect, useState } from 'react'
import { createPortal } from 'react-dom'
import { volumeKeyframesOf } from '@/common/audio'
import type { ActionType } from '@/common/editing'
import type { TimelineClip } from '@/common/project'
import { useEditorSelector, useStoreSelector } from '@/ui/editor/state'
import { alone, cx, Icon, PlainButton } from '@/ui/shell/kit'
import { findClip } from '../selection'
import { clipElement, panelTracks, type Stage, useStage } from '../stage'
import { editMeant } from './clipMenu'
import { hasLowerMarks } from './lowerMarks'
import { EnvelopeShape } from './VolumeEnvelope'

interface Switch {
  glyph: string
  title: string
  on: boolean
  toggle(): void
}

const BLENDING = ['off', 'frame-mix', 'pixel-motion'] as const
const BLENDING_GLYPHS = { off: '▢', 'frame-mix': '▤', 'pixel-motion': '▣' }

export function clipSwitches(stage: Stage, clip: TimelineClip): Switch[] {
  const { type } = clip
  const send = (action: ActionType, payload: object) => () => editMeant({ stage, clip }, action, payload)
  const mode = clip.frameBlending ?? 'off'
  const blending: Switch = {
    glyph: BLENDING_GLYPHS[mode],
    title: `Frame blending: ${mode} (click to cycle)`,
    on: mode !== 'off',
    toggle: send('SET_FRAME_BLENDING', { mode: BLENDING[(BLENDING.indexOf(mode) + 1) % BLENDING.length] }),
  }
  const blends = (type === 'video' || type === 'precomp') && stage.editor.getState().frameBlendingEnabled
  return [
    ...(blends ? [blending] : []),
    {
      glyph: 'T',
      title: `${clip.preserveTransparency ? 'Disable' : 'Enable'} preserve transparency`,
      on: clip.preserveTransparency === true,
      toggle: send('SET_PRESERVE_TRANSPARENCY', { enabled: !clip.preserveTransparency }),
    },
    {
      glyph: '◎',
      title: clip.guideLayer ? 'Remove guide layer' : 'Set as guide layer (preview only)',
      on: clip.guideLayer === true,
      toggle: send('SET_GUIDE_LAYER', { guideLayer: !clip.guideLayer }),
    },
  ]
}

const stop = (event: React.SyntheticEvent) => event.stopPropagation()
const ROOM = 60
const REST_MS = 350

/** A quick click on a clip is meant for the clip, not for a switch that comes under the pointer just then. */
function useRested(clipId: string | null) {
  const [isRested, setRested] = useState(false)
  useEffect(() => {
    if (!clipId) return
    let timer: ReturnType<typeof setTimeout>
    const end = () => {
      clearTimeout(timer)
      removeEventListener('pointerdown', wait, true)
    }
    const wait = () => {
      clearTimeout(timer)
      timer = setTimeout(() => {
        end()
        setRested(true)
      }, REST_MS)
    }
    addEventListener('pointerdown', wait, true)
    wait()
    return () => {
      end()
      setRested(false)
    }
  }, [clipId])
  return isRested
}

function Switches({ clip }: { clip: TimelineClip }) {
  const stage = useStage()
  const title = `${clip.disabled ? 'Show' : 'Hide'} clip (right-click for more)`
  return (
    <>
      <PlainButton
        tabIndex={-1}
        label={title}
        onDoubleClick={stop}
        onPointerDown={alone((event) => {
          // The right one opens the clip's menu.
          if (event.button !== 0) return
          editMeant({ stage, clip }, 'TOGGLE_CLIP_VISIBILITY')
        })}
        className={cx(
          'absolute top-0.5 right-2.5 z-10 flex size-4 items-center justify-center rounded',
          clip.disabled ? 'bg-error-container text-on-error-container' : 'bg-surface/70 hover:bg-surface',
        )}
      >
        <Icon name={clip.disabled ? 'eye-off' : 'eye'} size={12} />
      </PlainButton>
      {clip.type !== 'audio' && (
        <div
          className={cx(
            'absolute right-2.5 z-10 flex gap-0.5',
            hasLowerMarks(clip) ? 'bottom-3.5' : 'bottom-0.5',
          )}
        >
          {clipSwitches(stage, clip).map(({ glyph, title: name, on, toggle }) => (
            <PlainButton
              key={glyph}
              tabIndex={-1}
              label={name}
              aria-pressed={on}
              onPointerDown={stop}
              onDoubleClick={stop}
              onClick={toggle}
              className={cx(
                'flex size-3.5 items-center justify-center rounded-sm text-[9px]',
                on ? 'bg-accent text-on-accent' : 'bg-surface/70 text-text hover:bg-surface',
              )}
            >
              {glyph}
            </PlainButton>
          ))}
        </div>
      )}
    </>
  )
}

/** Switches of the clip under the pointer. One set for all clips, drawn inside of that one. */
export function ClipHoverControls() {
  const stage = useStage()
  const clipId = useStoreSelector(stage.hover, (hover) => hover?.clipId ?? null)
  const found = useEditorSelector((state) => findClip(panelTracks(state, stage.compositionId), clipId)?.clip)
  const selected = useEditorSelector((state) => Boolean(clipId && state.selectedClipIds.includes(clipId)))
  const isRested = useRested(clipId)
  const element = found && clipElement(stage, found)
  if (!found || !element || element.offsetWidth < ROOM) return null
  const carriesSound = found.type === 'audio' || found.type === 'video'
  const hasOwnLine = found.type === 'audio' && volumeKeyframesOf(found).length > 0
  return createPortal(
    <>
      {carriesSound && !selected && !hasOwnLine && <EnvelopeShape clip={found} />}
      {isRested && <Switches clip={found} />}
    </>,
    element,
  )
}
