import { wholeWords } from '../words/values'

/** Words before a subject. */
export const DETERMINERS = new Set(
  (
    'a,an,the,some,several,many,two,three,its,their,his,her,ein,eine,einer,eines,der,die,das,den,' +
    'dem,einige,mehrere,zwei,drei,seine,ihre,ihr,sein'
  ).split(','),
)

/** Nothing that stands in front of a camera. */
export const ABSTRACT_WORDS = new Set(
  (
    'sound,sounds,signal,signals,click,clicks,echo,echoes,frequency,frequencies,' +
    'vibration,vibrations,information,data,idea,ideas,feeling,feelings,noise,noises,pulse,pulses,' +
    'message,messages,meaning,thought,thoughts,energy,silence,tension,mood,atmosphere,time,moment,' +
    'sense,awareness,understanding,vocalization,vocalizations,vocalisation,vocalisations,whistle,' +
    'whistles,song,songs,sonar,acoustic,ultrasonic,audio,tone,tones,rhythm,pattern,patterns,' +
    'process,schall,schallwelle,schallwellen,signale,klick,klicks,echos,frequenz,' +
    'frequenzen,informationen,daten,idee,ideen,gefühl,gefühle,geräusch,geräusche,impuls,impulse,' +
    'botschaft,bedeutung,gedanke,gedanken,energie,stille,spannung,stimmung,zeit,bewusstsein,' +
    'verständnis'
  ).split(','),
)

export const HAND_VERBS = wholeWords(
  'open,opens,opening,pour,pours,pouring,spoon,spoons,scoop,scoops,hold,holds,hold up,holds up,' +
    'holding,grip,grips,lift,lifts,unscrew,unscrews,twist,twists,shake,shakes,squeeze,squeezes,' +
    'taste,tastes,spread,spreads,drizzle,drizzles,dip,dips,bite,bites,sip,sips,drink,drinks,' +
    'applies,spray,sprays,press,presses,tap,taps,unbox,unboxes,unwrap,unwraps,reveal,reveals,' +
    'öffnet,gießt,löffelt,hält,hebt,schraubt,schüttelt,drückt,probiert,kostet,trinkt,beißt,zeigt,' +
    'packt aus',
)

/** Somebody is on the way. */
export const WALKS = wholeWords(
  'walk,walks,walking,run,runs,running,rushes,rushing,stride,strides,striding,hurries,hurrying,' +
    'jog,jogs,crosses the,enters,leaves,geht,läuft,rennt,eilt,betritt,verlässt,überquert',
)
