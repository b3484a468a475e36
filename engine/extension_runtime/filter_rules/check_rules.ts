import { type FilterRule, filterActions } from '../../../protocol/filter_rules.ts'

const longestExpression = 2000
/** What the engine's own rules can't have either, and a repetition inside another one, which may take for ever. */
const refusedInExpressions = /\\[1-9]|\(\?(?:[=!]|<[=!])|\([^()]*[+*}][^()]*\)[+*{]/

export function isExpressionSupported(expression: unknown): boolean {
  if (typeof expression !== 'string' || expression.length > longestExpression) return false
  if (refusedInExpressions.test(expression)) return false
  try {
    return Boolean(new RegExp(expression))
  } catch {
    return false
  }
}

/** Why the rule can't be one; nothing for a good rule. */
export function faultOf(rule: unknown): string | undefined {
  const { id, priority = 1, action, condition } = (rule ?? {}) as Partial<FilterRule>
  if (!Number.isInteger(id) || (id as number) < 1) return 'Rule must have an ID of 1 or more.'
  const of = `Rule with id ${id}`
  if (!Number.isInteger(priority) || priority < 1) return `${of} must have a priority of 1 or more.`
  if (!action || !filterActions.includes(action.type)) return `${of} has no known action.`
  if (!condition || typeof condition !== 'object') return `${of} has no condition.`
  const { urlFilter, regexFilter, resourceTypes } = condition
  if (urlFilter !== undefined && regexFilter !== undefined) return `${of} has two filters.`
  if (urlFilter === '' || urlFilter?.startsWith('||*')) return `${of} has an unusable "urlFilter".`
  if (regexFilter !== undefined && !isExpressionSupported(regexFilter))
    return `${of} was not added because its "regexFilter" is not supported.`
  if (resourceTypes?.length === 0) return `${of} has an empty list of resource types.`
  if (action.type === 'redirect' && !action.redirect) return `${of} leads nowhere.`
  return undefined
}
