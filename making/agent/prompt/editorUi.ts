/*
 * Builds the part of the system prompt that tells the model where things are in the editor window
 * and which keys reach them. Tab names, inspector categories and shortcuts are taken from the
 * panel tables and from `world.editor` when the block is built, so they follow the app, while
 * longer click paths are fixed text. The helpers each turn one table into a line, and
 * `editorUiPromptBlock` puts these lines in order. Its empty first entry makes the block begin
 * with a line break, which it needs because the prompt's parts are joined without a separator.
 */
import { groupedBy } from '@/common/basics'
import {
  ANIMATION_CATEGORIES,
  AUDIO_SUBTABS,
  INSPECTOR_CATEGORIES,
  INSPECTOR_TABS_BY_CLIP_TYPE,
  type InspectorTab,
  TEXT_SUBCATEGORIES,
  TEXT_SUBTABS,
  VIDEO_SUBTABS,
} from '@/common/panels'
import { world } from '@/making/world'

/** The keys worth telling, where people ask how something is done. */
const SHORTCUT_COMMAND_IDS = [
  'playback.play',
  'playback.setInPoint',
  'playback.setOutPoint',
  'tool.select',
  'tool.razor',
  'tool.rippleEdit',
  'tool.rateStretch',
  'tool.text',
  'edit.undo',
  'edit.redo',
  'timeline.split',
  'timeline.rippleDelete',
  'timeline.lift',
  'timeline.extract',
  'timeline.addMarker',
  'timeline.toggleSnap',
  'timeline.addKeyframe',
  'timeline.matchFrame',
  'clip.addTransition',
  'clip.speed',
  'clip.freezeFrame',
  'clip.group',
  'clip.link',
  'clip.audioGain',
  'file.export',
]

/**
 * These paths are written by hand, unlike the lines built from tables, so a label renamed in the
 * window has to be changed here too. Each entry brings its own "- ", since the block joins its
 * lines with nothing but a line break. The last entry lists what no tool can do, so that the model
 * tells the way instead of trying something else.
 */
const UI_PATH_LINES = [
  '- Eigenschaften › Video › Styles: Farbe, Helle, HSL, Farbkurven, LUT, then Looks, Farbräder, Farbton-Kurven, HSL-Sekundär, Farbabgleich. Audio › Einfach: Clip-Typ (Dialog/Musik/SFX/Atmo, "Lautheit angleichen"), Lautstärke, Ein-/Ausblenden, Auto-Ducking.',
  '- Mixer: track faders, mute/solo, Master, LUFS meter, Lautheitsziel. Projekt: Marken, Metadaten, Notizen. Verlauf: undo history.',
  '- Preview header: Zoom, Vergleichsansicht, Scopes (dock: Waveform, Parade, Vektorskop, Histogramm). Source monitor: double-click a media item; , = insert, . = overwrite. Graph Editor dock: Inspector keyframe diamond or Timeline toolbar › More tools (…) › Graph Editor.',
  '- Only the user can start these, no tool can. Asked for one, tell the way and make nothing up in its place. Captions of what is said, where list_state shows no transcript: top bar › Untertitel generieren › Aus Sprache generieren, or Aus Datei einfügen (.srt, .vtt). Eigenschaften › Video › Qualität: Stabilisierung, Hintergrund entfernen (a green one: apply_effect ultraKey), Objekt entfernen. Pixelating or blurring only a part, such as a face or number plate (apply_effect takes the whole picture): Eigenschaften › Video › Frame › Gezeichnete Masken, where a mask can follow a place, then „Wirkt auf“ of the effect. Eigenschaften › Audio › Optimierung: Stimme optimieren, against noise, and effects for sounds such as Hall. Another voice, or other words, where a recording speaks: Text-zu-Sprache in the left rail speaks them, then „Replace Source...“ in the menu of the old clip puts the new sound in its place. A film that is there in another language: Eigenschaften › Audio › Optimierung › Ton übersetzen, or › Übersetzung where lips shall follow, for each clip that speaks; its titles and captions you translate yourself. A video behind a web link: "Link" above the field of the KI-Chat. Taking back a whole request: "Rückgängig" on its card "Das hat sich geändert" in this chat, or /undo.',
]

const names = (tabs: readonly InspectorTab[]) => tabs.map(({ name }) => name).join('/')

/**
 * Gives the categories of one clip type as a single string, in the order of the table. The string
 * also serves as the key by which clip types are grouped, so two types share a line just when
 * their strings are equal. A type that the table doesn't know gives an empty string.
 */
export function inspectorOf(clipType: string): string {
  const nameOf = (id: string) => {
    // This one id stands for several tabs, so their names take its place, joined with the same
    // slash as the categories around them.
    if (id === TEXT_SUBCATEGORIES) return names(TEXT_SUBTABS)
    // "__shape_inspector__": these clips have one of their own.
    if (id.startsWith('__')) return `own ${id.split('_').filter(Boolean).join(' ')}`
    // An id without a category is shown as it is, so a new table entry still appears in the
    // prompt, though without its label.
    return INSPECTOR_CATEGORIES.find((category) => category.id === id)?.name ?? id
  }
  return (INSPECTOR_TABS_BY_CLIP_TYPE[clipType] ?? []).map(nameOf).join('/')
}

function inspectorCategoriesLine(): string {
  // Types with the same categories are told once, which keeps the prompt short: if types `a` and
  // `b` both gave "Video/Audio", the line would hold "a,b: Video/Audio".
  const types = groupedBy(Object.keys(INSPECTOR_TABS_BY_CLIP_TYPE), inspectorOf)
  const groups = [...types].map(([label, own]) => `${own.join(',')}: ${label}`)
  return `- Eigenschaften (Inspector) categories by clip type — ${groups.join('; ')}.`
}

/**
 * Keeps the name of a command and drops its explanations: "Export… (file) — now" is cut to
 * "Export…" at the bracket, and then becomes "Export". The ellipsis is removed after both cuts
 * because the pattern matches it at the very end alone.
 */
const shortLabel = (label: string) => label.split(' (')[0]!.split(' — ')[0]!.replace(/…$/, '').trim()

function shortcutsPromptLine(): string {
  const entries = SHORTCUT_COMMAND_IDS.flatMap((id) => {
    const shortcut = world.editor.shortcut(id)
    // A command without a shortcut gives an empty list, which `flatMap` drops, so it leaves no gap
    // between the others.
    return shortcut ? [`${shortcut.key} ${shortLabel(shortcut.label)}`] : []
  })
  return `- Shortcuts: ${entries.join('; ')}.`
}

/** Where things are in the window, from its own tables. */
export const editorUiPromptBlock = (): string =>
  [
    '',
    'EDITOR UI (German labels, use them verbatim):',
    `- Right panel tabs: ${world.editor
      .panels()
      .map(({ label }) => label)
      .join(', ')} (also in the Fenster menu). No workspaces.`,
    inspectorCategoriesLine(),
    `  Sub-tabs: Video ${names(VIDEO_SUBTABS)}; Audio ${names(AUDIO_SUBTABS)}; Animation ${names(ANIMATION_CATEGORIES)}.`,
    `- Media panel (left rail): ${world.editor.mediaSources().join(', ')}. Files are imported and sorted into bins in its first tab. Effekte › Overlays = animated overlay clips on their own track; Effekte › Filter = clip filters, which then live in Eigenschaften › Video › Effekte (on/off, params, keyframe stopwatch).`,
    ...UI_PATH_LINES,
    shortcutsPromptLine(),
    '- When the user asks WHERE or HOW to do something, answer with the exact click path (e.g. Eigenschaften › Video › Styles › Looks) and the shortcut if there is one; `open_panel` can show them the tab. When they ask for the change itself, make it with a tool instead of explaining.',
  ].join('\n')
