import { wholeWords } from '../words/values'

export const HAND_VERBS = wholeWords(
  'open,opens,opening,pour,pours,pouring,spoon,spoons,scoop,scoops,hold,holds,hold up,holds up,' +
    'holding,grip,grips,lift,lifts,unscrew,unscrews,twist,twists,shake,shakes,squeeze,squeezes,' +
    'taste,tastes,spread,spreads,drizzle,drizzles,dip,dips,bite,bites,sip,sips,drink,drinks,' +
    'applies,spray,sprays,press,presses,tap,taps,unbox,unboxes,unwrap,unwraps,reveal,reveals,' +
    'öffnet,gießt,löffelt,hält,hebt,schraubt,schüttelt,drückt,probiert,kostet,trinkt,beißt,zeigt,' +
    'packt aus',
)
