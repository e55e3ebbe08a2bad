export {
  clock,
  type ExcerptDeps,
  type ExcerptsMade,
  excerptReport,
  makeExcerpts,
  realExcerptDeps,
} from './makeExcerpts'
export * from './spans'
