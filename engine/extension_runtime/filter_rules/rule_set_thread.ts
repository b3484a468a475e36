import { readFileSync, renameSync, writeFileSync } from 'node:fs'
import { parentPort, workerData } from 'node:worker_threads'
import type { FilterRule } from '../../../protocol/filter_rules.ts'
import { faultOf } from './check_rules.ts'
import { compileRules } from './compile_rules.ts'

/** Real lists have a hundred thousand rules: reading them takes seconds, which no page may wait for. */
const { source, target } = workerData as { readonly source: string; readonly target: string }

const rules = JSON.parse(readFileSync(source, 'utf8').replace(/^\uFEFF/, '')) as readonly FilterRule[]
const good = rules.filter((rule) => faultOf(rule) === undefined)
// Never half of it, whenever the browser ends.
writeFileSync(`${target}.part`, compileRules(good))
renameSync(`${target}.part`, target)
parentPort?.postMessage(rules.length - good.length)
