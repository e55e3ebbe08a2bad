/**
 * Keeps the settings in one table, from which the types, the default values and the rows of the
 * settings window are all derived. A plain entry is just a default, while a Shown entry pairs its
 * default with the row that lets people change it. Reading the defaults unwraps the Shown entries;
 * reading the rows of a group keeps nothing but them. A path is the group and the name joined by a
 * dot, and needs refers to another setting in the same form.
 */
type SliderRow = {
  kind: 'slider'
  min: number
  max: number
  step?: number
  /**
   * Unit in which min and max count. For backupInterval the stored 300 with a worth of 60 is 5
   * min, and its limits of 1 to 60 stand for 60 to 3600 in the stored value.
   */
  unit?: string
  /** How much of the stored value the unit is worth: the limits count in units. */
  worth?: number
}

/**
 * The type of the value decides the control: a boolean has to be a toggle, other types take a
 * select or a slider. Options are text even where the setting is a number, as '30' is for the
 * default 30 of project.defaultFps.
 */
type SettingRow<Value = unknown> = {
  label: string
  description?: string
  /** Path of the switch without which this setting has no effect. */
  needs?: string
} & (Value extends boolean
  ? { kind: 'toggle' }
  : { kind: 'select'; options: readonly { value: string; label: string }[] } | SliderRow)

/**
 * A class, so that instanceof can tell a wrapped entry from a default that is an object itself,
 * such as project.defaultResolution.
 */
class Shown<Value> {
  constructor(
    readonly value: Value,
    readonly row: SettingRow<Value>,
  ) {}
}

/** Whoever reads a setting shows it; all others only keep their place in stored files. */
const shown = <Value>(value: Value, row: SettingRow<Value>) => new Shown<Value>(value, row)

/**
 * Fixing the value to boolean is what allows a row of the kind toggle here.
 */
const toggle = (value: boolean, label: string, description: string) =>
  shown(value, { kind: 'toggle', label, description })

/** Every setting, once: its default and how people change it. */
const SETTINGS = {
  general: {
    language: 'de',
    theme: 'dark',
    autoSave: toggle(true, 'Automatisch speichern', 'Sichert das offene Projekt, während du arbeitest.'),
    autoSaveInterval: shown(60, {
      kind: 'slider',
      label: 'Speichern alle',
      needs: 'general.autoSave',
      min: 10,
      max: 600,
      step: 10,
      unit: ' s',
    }),
    showTips: true,
    sendAnalytics: false,
    checkUpdates: true,
  },
  appearance: {
    theme: 'dark',
    accentColor: '#00D4AA',
    fontSize: 'medium',
    compactMode: false,
    showLabels: true,
    animationsEnabled: toggle(true, 'Animationen', 'Zeigt mit kurzen Bewegungen, wohin etwas geht.'),
  },
  timeline: {
    defaultZoom: 1,
    snapToClips: toggle(true, 'Einrasten', 'In neuen Projekten rasten Clips aneinander ein.'),
    snapToMarkers: true,
    snapToPlayhead: true,
    showWaveforms: true,
    showThumbnails: true,
    thumbnailQuality: 'medium',
    rippleEdit: false,
    scrollFollowsPlayhead: toggle(
      true,
      'Der Abspielposition folgen',
      'Die Timeline blättert weiter, wenn sie ihren sichtbaren Teil verlässt.',
    ),
    trackHeight: 80,
  },
  preview: {
    quality: 'auto',
    backgroundColor: '#000000',
    showSafeZones: toggle(false, 'Sichere Bereiche zeigen', 'In neuen Projekten.'),
    showGrid: toggle(false, 'Raster zeigen', 'In neuen Projekten.'),
    gridSize: 10,
    fitToWindow: true,
  },
  playback: {
    defaultSpeed: 1,
    loopPlayback: toggle(false, 'In Schleife abspielen', 'In neuen Projekten.'),
    audioScrubbing: toggle(
      true,
      'Ton beim Suchen',
      'In neuen Projekten hörst du mit, während du die Abspielposition ziehst.',
    ),
    preRollFrames: 0,
    postRollFrames: 0,
  },
  export: {
    defaultFormat: 'mp4',
    defaultResolution: '1080p',
    defaultFps: 30,
    defaultCodec: 'h264',
    hardwareAcceleration: toggle(
      true,
      'Grafikkarte benutzen',
      'Schlägt beim Exportieren den schnelleren Weg vor, wenn die Karte ihn kann.',
    ),
    outputFolder: null as string | null,
    addDateToFilename: true,
    showNotification: true,
  },
  audio: {
    masterVolume: 100,
    muteOnExport: false,
    sampleRate: 48000,
    audioDevice: 'default',
    latencyCompensation: 0,
  },
  performance: {
    maxMemoryUsage: 4096,
    cacheSize: 2048,
    proxyGeneration: 'auto',
    proxyResolution: '360p',
    previewCaching: true,
    gpuAcceleration: true,
    maxUndoSteps: 500,
  },
  project: {
    defaultResolution: { width: 1920, height: 1080 },
    defaultFps: shown(30, {
      kind: 'select',
      label: 'Bildrate neuer Projekte',
      options: [24, 25, 30, 60].map((rate) => ({ value: String(rate), label: `${rate} fps` })),
    }),
    defaultAspectRatio: '16:9',
    defaultDuration: 180,
    createBackups: toggle(
      true,
      'Sicherungen anlegen',
      'Legt beim automatischen Speichern ab und zu eine in den Projektordner. Lässt sich ein Projekt nicht mehr lesen, stehen sie beim Öffnen zur Wahl.',
    ),
    backupInterval: shown(300, {
      kind: 'slider',
      label: 'Abstand der Sicherungen',
      needs: 'project.createBackups',
      min: 1,
      max: 60,
      unit: ' min',
      worth: 60,
    }),
  },
  privacy: {
    shareUsageData: false,
    allowCrashReports: true,
    storeProjectHistory: true,
    rememberRecentFiles: true,
    maxRecentFiles: 20,
  },
  accessibility: {
    highContrast: toggle(false, 'Hoher Kontrast', 'Hellere Texte und deutlichere Linien.'),
    reduceMotion: toggle(false, 'Bewegung reduzieren', 'Gilt auch, wenn dein System darum bittet.'),
    screenReaderSupport: false,
    keyboardNavigation: true,
    focusHighlight: true,
  },
}
/**
 * Takes the wrapper off in the type, as DEFAULT_EDITOR_SETTINGS does with the value: shown(60, …)
 * becomes number, and a plain 'dark' is string.
 */
type ValueOf<Entry> = Entry extends Shown<infer Value> ? Value : Entry

/**
 * Follows the table by itself, so a new entry there needs no second declaration here.
 */
export type EditorSettings = {
  -readonly [Group in keyof typeof SETTINGS]: {
    [Name in keyof (typeof SETTINGS)[Group]]: ValueOf<(typeof SETTINGS)[Group][Name]>
  }
}
export type SettingsGroup = keyof EditorSettings

/**
 * A name that is no group of its own gives an empty list; hasOwn also keeps out inherited names
 * such as 'toString'. The order is that of the table, so settingRowsOf('general') gives
 * general.autoSave, then general.autoSaveInterval.
 */
const entriesOf = (group: string): [string, unknown][] =>
  Object.entries(Object.hasOwn(SETTINGS, group) ? SETTINGS[group as SettingsGroup] : {})

/**
 * Object.fromEntries loses the names of the keys, hence the cast, which holds because type and
 * value come from the same table. Objects are not copied: defaultResolution is the one in
 * SETTINGS, so a reader must not change it in place.
 */
export const DEFAULT_EDITOR_SETTINGS = Object.fromEntries(
  Object.keys(SETTINGS).map((group) => [
    group,
    Object.fromEntries(
      entriesOf(group).map(([name, entry]) => [name, entry instanceof Shown ? entry.value : entry]),
    ),
  ]),
) as EditorSettings

/** The settings of a group that take effect somewhere. */
export const settingRowsOf = (
  group: string,
): { path: string; row: SettingRow<boolean> | SettingRow<number> }[] =>
  entriesOf(group).flatMap(([name, entry]) =>
    entry instanceof Shown ? [{ path: `${group}.${name}`, row: entry.row }] : [],
  )
