export const DEFAULT_EDITOR_SETTINGS = {
  general: {
    language: 'de',
    theme: 'dark',
    autoSave: true,
    autoSaveInterval: 60,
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
    animationsEnabled: true,
  },
  timeline: {
    defaultZoom: 1,
    snapToClips: true,
    snapToMarkers: true,
    snapToPlayhead: true,
    showWaveforms: true,
    showThumbnails: true,
    thumbnailQuality: 'medium',
    rippleEdit: false,
    scrollFollowsPlayhead: true,
    trackHeight: 80,
  },
  preview: {
    quality: 'auto',
    backgroundColor: '#000000',
    showSafeZones: false,
    showGrid: false,
    gridSize: 10,
    fitToWindow: true,
  },
  playback: {
    defaultSpeed: 1,
    loopPlayback: false,
    audioScrubbing: true,
    preRollFrames: 0,
    postRollFrames: 0,
  },
  export: {
    defaultFormat: 'mp4',
    defaultResolution: '1080p',
    defaultFps: 30,
    defaultCodec: 'h264',
    hardwareAcceleration: true,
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
    defaultFps: 30,
    defaultAspectRatio: '16:9',
    defaultDuration: 180,
    createBackups: true,
    backupInterval: 300,
  },
  privacy: {
    shareUsageData: false,
    allowCrashReports: true,
    storeProjectHistory: true,
    rememberRecentFiles: true,
    maxRecentFiles: 20,
  },
  accessibility: {
    highContrast: false,
    reduceMotion: false,
    screenReaderSupport: false,
    keyboardNavigation: true,
    focusHighlight: true,
  },
}

export type EditorSettings = typeof DEFAULT_EDITOR_SETTINGS
export type SettingsGroup = keyof EditorSettings

export interface Theme {
  id: string
  name: string
  colors: Record<
    | 'bgMain'
    | 'bgPanel'
    | 'bgSurface'
    | 'bgHover'
    | 'textPrimary'
    | 'textSecondary'
    | 'textTertiary'
    | 'borderSubtle'
    | 'borderNormal'
    | 'accentPrimary'
    | 'accentSecondary',
    string
  >
}

export const THEMES: Record<string, Theme> = {
  dark: {
    id: 'dark',
    name: 'Dunkel',
    colors: {
      bgMain: '#0A0A0F',
      bgPanel: '#12121A',
      bgSurface: '#1A1A24',
      bgHover: '#242430',
      textPrimary: '#FFFFFF',
      textSecondary: '#A0A0B0',
      textTertiary: '#606070',
      borderSubtle: '#2A2A3A',
      borderNormal: '#3A3A4A',
      accentPrimary: '#00D4AA',
      accentSecondary: '#7C3AED',
    },
  },
  light: {
    id: 'light',
    name: 'Hell',
    colors: {
      bgMain: '#F5F5F7',
      bgPanel: '#FFFFFF',
      bgSurface: '#EAEAEC',
      bgHover: '#E0E0E2',
      textPrimary: '#1A1A1F',
      textSecondary: '#606068',
      textTertiary: '#909098',
      borderSubtle: '#D0D0D8',
      borderNormal: '#C0C0C8',
      accentPrimary: '#00B090',
      accentSecondary: '#6B21A8',
    },
  },
  midnight: {
    id: 'midnight',
    name: 'Mitternacht',
    colors: {
      bgMain: '#0D1117',
      bgPanel: '#161B22',
      bgSurface: '#21262D',
      bgHover: '#30363D',
      textPrimary: '#F0F6FC',
      textSecondary: '#8B949E',
      textTertiary: '#6E7681',
      borderSubtle: '#30363D',
      borderNormal: '#484F58',
      accentPrimary: '#58A6FF',
      accentSecondary: '#A371F7',
    },
  },
}

export const LANGUAGES = [
  { code: 'de', name: 'Deutsch', native: 'Deutsch' },
  { code: 'en', name: 'English', native: 'English' },
  { code: 'es', name: 'Spanish', native: 'Español' },
  { code: 'fr', name: 'French', native: 'Français' },
  { code: 'it', name: 'Italian', native: 'Italiano' },
  { code: 'pt', name: 'Portuguese', native: 'Português' },
  { code: 'nl', name: 'Dutch', native: 'Nederlands' },
  { code: 'pl', name: 'Polish', native: 'Polski' },
  { code: 'ru', name: 'Russian', native: 'Русский' },
  { code: 'zh', name: 'Chinese', native: '中文' },
  { code: 'ja', name: 'Japanese', native: '日本語' },
  { code: 'ko', name: 'Korean', native: '한국어' },
  { code: 'tr', name: 'Turkish', native: 'Türkçe' },
  { code: 'ar', name: 'Arabic', native: 'العربية' },
  { code: 'hi', name: 'Hindi', native: 'हिन्दी' },
] as const
