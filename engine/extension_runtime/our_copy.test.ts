import assert from 'node:assert/strict'
import { test } from 'node:test'
import { addTag } from './our_copy.ts'

const cases: [name: string, before: string, after: string, isHtml?: boolean][] = [
  ['a document type stays first', '<!DOCTYPE html>\n<html>', '<!DOCTYPE html>#\n<html>'],
  ['comments before it', ' <!-- a > b --><!doctype html><p>', ' <!-- a > b --><!doctype html>#<p>'],
  ['no document type', '<p>Text', '#<p>Text'],
  [
    'the root of XML',
    '<?xml version="1.0"?><svg a=">"><g/></svg>',
    '<?xml version="1.0"?><svg a=">">#<g/></svg>',
    false,
  ],
  [
    'an internal subset',
    '<!DOCTYPE svg [<!ENTITY a "b">]><svg>',
    '<!DOCTYPE svg [<!ENTITY a "b">]><svg>#',
    false,
  ],
  ['an empty root', '<svg/>', '<svg/>', false],
]

for (const [name, before, after, isHtml = true] of cases)
  test(`our script stands before all others: ${name}`, () => {
    assert.equal(addTag(before, '#', isHtml), after)
  })
