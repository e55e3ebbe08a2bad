import { CheckRow, FixedSection, rowsOf } from '@/ui/editor/kit'
import { ChoiceRow, choicesOf } from '@/ui/shell/kit'
import { useClip, useLastOfEach } from '../panel/ClipContext'
import { useTextProps } from './TextProps'

const MODES = choicesOf({
  '': 'Steht',
  'title-roll': 'Abspann über den ganzen Clip',
  'title-crawl': 'Laufband über den ganzen Clip',
  roll: 'Abspann mit festem Tempo',
  crawl: 'Laufband mit festem Tempo',
})

const DIRECTIONS = choicesOf({
  up: 'Nach oben',
  down: 'Nach unten',
  left: 'Nach links',
  right: 'Nach rechts',
})

const TITLE = 'title-'
const SECONDS = { step: 0.1, unit: ' s' }

/** Texts that pass through the picture: credits from below, news from the side. */
export function ScrollSection() {
  const { editClipProperties } = useClip()
  const { props, change } = useTextProps()
  const scroll = props.rollCrawl ?? {}
  const last = useLastOfEach('scroll', ({ props }) => props?.rollCrawl)
  const mode = scroll.type ?? (props.titleMode ? TITLE + String(props.titleMode) : '')
  const setScroll = (patch: typeof scroll) => change({ rollCrawl: { ...scroll, ...patch } })
  const choose = (next: string) => {
    const isTitle = next.startsWith(TITLE)
    const type = next as 'roll' | 'crawl'
    const direction = next === 'roll' ? 'up' : 'left'
    editClipProperties((one) => ({
      titleMode: isTitle ? next.slice(TITLE.length) : null,
      rollCrawl:
        next && !isTitle ? { speed: 100, startOffscreen: true, ...last(one), type, direction } : null,
    }))
  }
  const rows = rowsOf({ speed: 50, ...scroll }, setScroll)
  return (
    <FixedSection
      title="Durchlaufen"
      icon="swap_vert"
      hasChanges={mode !== ''}
      onReset={() => change({ titleMode: null, rollCrawl: null })}
    >
      <ChoiceRow
        label="Text"
        fullWidth
        aria-label="Durchlaufen"
        value={mode}
        options={MODES}
        onChange={choose}
      />
      {scroll.type && (
        <>
          {rows.slider('speed', 'Tempo', { min: 10, max: 1000, unit: ' px/s', initial: 100 })}
          {rows.choice('direction', 'Richtung', DIRECTIONS, scroll.type === 'roll' ? 'up' : 'left')}
          {rows.slider('easeIn', 'Anfahren', { ...SECONDS, max: 5 })}
          {rows.slider('easeOut', 'Abbremsen', { ...SECONDS, max: 5 })}
          {rows.check('startOffscreen', 'Von außerhalb kommen')}
        </>
      )}
    </FixedSection>
  )
}

/** Keeps how long a title comes and goes, however long its clip becomes. */
export function SteadyTimesSection() {
  const { clip, editClipProperties } = useClip()
  const timing = clip.props?.responsiveTime ?? {}
  const set = (patch: typeof timing, first?: typeof timing) =>
    editClipProperties(({ props }) => ({ responsiveTime: { ...first, ...props?.responsiveTime, ...patch } }))
  const rows = rowsOf({ introDuration: 0, outroDuration: 0, ...timing }, (patch) => set(patch))
  return (
    <FixedSection title="Feste Zeiten" icon="timer" hasChanges={Boolean(timing.enabled)}>
      <CheckRow
        label="Intro und Outro behalten ihre Länge"
        checked={Boolean(timing.enabled)}
        onChange={(enabled) => set({ enabled }, { introDuration: 1, outroDuration: 1 })}
      />
      {timing.enabled && (
        <>
          {rows.slider('introDuration', 'Intro', { ...SECONDS, max: 10, initial: 1 })}
          {rows.slider('outroDuration', 'Outro', { ...SECONDS, max: 10, initial: 1 })}
        </>
      )}
    </FixedSection>
  )
}
