const month = '(?:Jan|Feb|Mar|Apr|May|Jun|Jul|Aug|Sep|Oct|Nov|Dec)[a-z]{0,6}\\.?'
const year = '(?:19|20)\\d\\d'
const weekday = '(?:(?:Mon|Tue|Wed|Thu|Fri|Sat|Sun)[a-z]{0,6}|(?:星期|周|礼拜)[一二三四五六日天])'
const forms = [
  `${year}[-/.]\\d{1,2}[-/.]\\d{1,2}`,
  `${year} ?年(?: ?\\d{1,2} ?月)?(?: ?\\d{1,2} ?日)?`,
  '\\d{1,2} ?月 ?\\d{1,2} ?日',
  `(?:\\d{1,2}\\.? )?${month}(?: \\d{1,2}(?:st|nd|rd|th)?(?: ?[-–] ?\\d{1,2})?)?,? ${year}`,
]

export const isDate = new RegExp(
  `^(?:${weekday},? )?(?:${forms.join('|')})(?:[ ,(（]*${weekday}[)）]?)?(?: [•·|].*)?$`,
  'u',
)
