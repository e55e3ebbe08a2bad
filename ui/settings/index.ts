export * from './defaults'
export * from './settingsStore'
export * from './shortcutGrammar'
export * from './shortcutTables'
