export * from './defaults'
export * from './settings-store'
export * from './shortcut-grammar'
export * from './shortcut-tables'
