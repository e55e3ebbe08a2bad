export * from './csv'
export * from './rows'
