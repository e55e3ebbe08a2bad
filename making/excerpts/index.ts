export * from './makeExcerpts'
export * from './spans'
