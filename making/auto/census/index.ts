export { censusReferenceCast } from './census'
export { addCensusEntities, addMissingEntities, referenceCastText } from './entities'
