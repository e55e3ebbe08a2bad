/*
 * Lists the built-in and the user's own text styles in a searchable grid, and applies, saves or
 * deletes them. Category and search narrow the joined list, and a click on a card turns that style
 * into one action per chosen title. Saving and deleting go through the style store first and then
 * read the own styles anew, because the grid draws from a copy in state.
 */
import { useState } from 'react'
import { scaleInFrame } from '@/common/frame'
import { canvasOf } from '@/common/project'
import { shallowEqual } from '@/common/store'
import { lineBreaksOf } from '@/common/titles'
import { askDelete, askName, SearchableSection } from '@/ui/editor/kit'
import { useEditorSelector } from '@/ui/editor/state'
import { EmptyState, PlainButton, SearchField, SmallButton } from '@/ui/shell/kit'
import { useKept } from '@/ui/shell/store'
import { globalToast } from '@/ui/shell/toast'
import { useClip } from '../panel/ClipContext'
import { useChosenClips } from '../panel/chosenClips'
import { BUILT_IN_TEXT_STYLES } from './builtInStyles'
import { TextStyleCard } from './StyleCard'
import {
  captureTextStyle,
  deleteUserTextStyle,
  loadUserTextStyles,
  saveUserTextStyle,
  type TextStylePreset,
  textStyleToStyleProps,
} from './styles'

const TEXTS = ['text'] as const
/**
 * Apart from 'all', each id is compared with a style's category, so both must be spelled alike.
 * The chip for 'custom' appears only if there are own styles or it is the chosen category.
 */
const CATEGORIES = [
  ['all', 'Alle'],
  ['trending', 'Trending'],
  ['subtitle', 'Subtitle'],
  ['meme', 'Meme'],
  ['minimal', 'Minimal'],
  ['creative', 'Kreativ'],
  ['custom', 'Eigene'],
] as const

/**
 * Both filters must let a style through. The search ignores case and outer spaces, so " NEO" finds
 * "Neon", and a blank one matches everything. It also looks into the category's id and the preview
 * label.
 */
function stylesShown(styles: readonly TextStylePreset[], category: string, search: string) {
  const wanted = search.trim().toLowerCase()
  return styles
    .filter((style) => category === 'all' || style.category === category)
    .filter(({ name, category: own, previewLabel = '' }) =>
      [name, own, previewLabel].some((text) => text.toLowerCase().includes(wanted)),
    )
}

/** Ready-made looks, and those that the user has kept. */
export function TextStyleSection() {
  const { clip, applyEach } = useClip()
  // Clips with caption data are left out, so a style chosen here changes only the other chosen
  // texts.
  const titles = useChosenClips(TEXTS).clips.filter(({ captionData }) => !captionData)
  const frame = useEditorSelector(canvasOf, shallowEqual)
  // The loader is passed uncalled, so it runs for the first render only. Later changes show up
  // because save and remove call setOwn.
  const [own, setOwn] = useState(loadUserTextStyles)
  const [category, setCategory] = useKept('text styles', 'all')
  const [search, setSearch] = useKept('text style search', '')
  const all = [...BUILT_IN_TEXT_STYLES, ...own]
  const shown = stylesShown(all, category, search)

  // All titles go to applyEach in a single call, but each has its own payload, since scale and
  // line breaks depend on the clip.
  const choose = ({ id: presetId, config }: TextStylePreset) => {
    const styleProps = textStyleToStyleProps(config)
    applyEach(
      titles.map((clip) => {
        // The scaled values come last and so win over those of the style with the same name.
        const look = { ...styleProps, ...scaleInFrame(clip, frame) }
        // Breaks are worked out on the clip as it will look. With its old props they would fit the
        // old font and size.
        const breaks = lineBreaksOf({ ...clip, props: { ...clip.props, ...look } }, frame.width)
        return {
          type: 'APPLY_TEXT_STYLE_PRESET',
          payload: { clipId: clip.id, presetId, styleProps: { ...look, ...breaks } },
        }
      }),
    )
  }
  // The name dialog gets the built-in styles as well as the own ones. Without a name nothing is
  // saved.
  const save = async () => {
    const name = await askName({ title: 'Stil speichern', label: 'Name des Stils' }, all)
    if (!name) return
    try {
      saveUserTextStyle({ name, config: captureTextStyle(clip.props) })
      // Reached only if saving didn't throw, so after a failure the list, category and search stay
      // as they were. Category and search are reset because either could hide the new style.
      setOwn(loadUserTextStyles())
      setCategory('custom')
      setSearch('')
    } catch (error) {
      globalToast.error(`Stil konnte nicht gespeichert werden: ${(error as Error).message}`)
    }
  }
  // Switching to 'custom' also keeps that chip in place when the last own style has just gone, and
  // the grid then shows its empty message.
  const remove = async ({ id, name }: TextStylePreset) => {
    if (!(await askDelete(`Stil „${name}“`))) return
    deleteUserTextStyle(id)
    setOwn(loadUserTextStyles())
    setCategory('custom')
  }
  return (
    <SearchableSection
      title="Stile"
      icon="templates"
      actions={
        <SmallButton variant="ghost" title="Aussehen dieses Textes als Stil behalten" onClick={save}>
          Speichern
        </SmallButton>
      }
    >
      <SearchField value={search} onChange={setSearch} placeholder="Stil suchen…" wrapper={false} />
      <div className="flex flex-wrap gap-1">
        {CATEGORIES.filter(([id]) => id !== 'custom' || own.length > 0 || category === 'custom').map(
          ([id, name]) => (
            <PlainButton
              key={id}
              aria-pressed={id === category}
              onClick={() => setCategory(id)}
              className={`h-6 rounded-full px-2 text-[11px] ${
                id === category
                  ? 'bg-inverse-surface text-inverse-text'
                  : 'bg-text/6 text-muted hover:bg-text/12 hover:text-text'
              }`}
            >
              {name}
            </PlainButton>
          ),
        )}
      </div>
      {shown.length === 0 && <EmptyState icon="templates" message="Keine Stile gefunden" />}
      <div className="grid grid-cols-2 gap-2">
        {shown.map((style) => (
          <TextStyleCard
            key={style.id}
            style={style}
            isApplied={clip.props?.appliedStylePresetId === style.id}
            onApply={() => choose(style)}
            onDelete={style.isUserPreset ? () => remove(style) : undefined}
          />
        ))}
      </div>
    </SearchableSection>
  )
}
