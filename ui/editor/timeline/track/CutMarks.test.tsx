import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { clip, track } from '@/common/editing/testing'
import type { ClipType, TimelineClip } from '@/common/project'
import { StageContext } from '../stage'
import { CutMarks } from './CutMarks'

const OFFERED = 'Übergang hinzufügen'

test.each<[ClipType, ClipType, Partial<TimelineClip>, string | null]>([
  ['video', 'image', {}, OFFERED],
  ['video', 'text', {}, OFFERED],
  ['shape', 'video', {}, OFFERED],
  ['text', 'text', {}, null],
  ['shape', 'solid', {}, null],
  ['text', 'text', { transitionIn: { type: 'iris' } }, 'Übergang: iris'],
])(
  'the cut from a %s to a %s has a mark only where a transition can be set or taken away: %o',
  (first, second, more, title) => {
    const clips = [clip('a', 0, 4, { type: first }), clip('b', 4, 8, { type: second, ...more })]
    const page = renderToStaticMarkup(
      <StageContext value={{ editor: {} } as never}>
        <CutMarks track={track('t', clips)} pxPerSec={50} view={{ left: 0, right: 900 }} />
      </StageContext>,
    )
    expect(/title="([^"]+)"/.exec(page)?.[1] ?? null).toBe(title)
  },
)
