import assert from 'node:assert/strict'
import { rmSync } from 'node:fs'
import { after, test } from 'node:test'
import { buildTestWindow } from './build_test_window.ts'
import type { TestReader } from './reader_window.ts'
import { openTestBrowser } from './test_browser.ts'

declare const testReader: TestReader

const folder = await buildTestWindow('tests/reader_window.ts')
after(() => rmSync(folder, { recursive: true }))
const { window } = await openTestBrowser({ after }, { folder })
const long = (text: string, times = 30) => Array(times).fill(text).join(' ')

const articles: [name: string, html: string, blocks: readonly string[]][] = [
  [
    'the title, in whatever heading, is not repeated',
    '<h1> Title </h1><h2>Title</h2><h1>Other</h1>',
    ['heading1 Other'],
  ],
  [
    'marks and links keep their places in a line, also outside of paragraphs',
    '<div>One <b>two</b> <a href="../three"><i>three</i></a><p>Hello   <b>big</b>\nworld</p> four </div>',
    [
      'paragraph One ~*two~ ~[_three](https://a.example/three)',
      'paragraph Hello ~*big~ world',
      'paragraph four',
    ],
  ],
  [
    'a word does not break its line, whatever element it stands in; blocks of the page do',
    '<div>Saving <acronym>DST</acronym> is <big>on</big> since <x-time>May</x-time>.</div><div><x-row>One</x-row><x-row>Two</x-row></div>',
    ['paragraph Saving ~DST~ is ~on~ since ~May~.', 'paragraph One', 'paragraph Two'],
  ],
  [
    'lists have marks, and numbers count as the page counts',
    `<ol><p>x</p><li>a</li><li></li></ol><ul><li><button>Share</button></li><li>Parent<ul><li>child</li></ul></li></ul>
     <ol start="4"><li>d</li><li value="9">i</li><li>j</li></ol><ol type="A" start="27"><li>last</li></ol><ol type="i" start="9"><li>ninth</li></ol>`,
    [
      '>paragraph x',
      '>listItem 1. ~a',
      '>listItem 2. ',
      '>• paragraph Parent',
      '>>listItem • ~child',
      '>listItem 4. ~d',
      '>listItem 9. ~i',
      '>listItem 10. ~j',
      '>listItem AA. ~last',
      '>listItem ix. ~ninth',
    ],
  ],
  [
    'code, tables and lists stay what they are, wherever they stand',
    `<ol><li>Run:<pre>a\n  b</pre>and wait</li><li><pre>c</pre></li></ol>
     <blockquote>See<pre>d</pre><ul><li>e</li></ul></blockquote>
     <table><caption>Names</caption><tr><th>f</th><th>g</th></tr><tr><td>h</td><td><pre>i\nj</pre></td></tr></table>
     <table><tr><td><h2>k</h2><p>l</p></td></tr></table>`,
    [
      '>1. paragraph Run:',
      '>code a\n  b',
      '>paragraph and wait',
      '>2. code c',
      '|quote See',
      '|code d',
      '|>listItem • ~e',
      'paragraph Names',
      'table f~  |  ~g\n~h'.replace('\n', '~\n'),
      'code i\nj',
      'heading2 k',
      'paragraph l',
    ],
  ],
  [
    'paragraphs inside one block begin new lines',
    '<blockquote><p>a</p> <p>b</p></blockquote><pre>  x\n y</pre><ul><li><p>c</p><p>d</p></li></ul>',
    ['|quote a~\n~b', 'code   x\n y', '>listItem • ~c~\n~d'],
  ],
  [
    'each table has its own rows',
    '<table><tr><th>a</th><td><p>b</p><p>c</p></td></tr><tr><td>d<table><tr><td>e</td></tr></table></td></tr></table>',
    ['table a~  |  ~b~ ~c', 'paragraph d', 'paragraph e'],
  ],
  [
    'a column without words is none, and neither are icons that only the page can draw',
    `<table><tr><td></td><td>a</td><td>b</td></tr></table><table><tr><td></td><td>c</td></tr><tr><td>d</td><td>e</td></tr></table>
     <p><i>\ue8b6</i>f</p><p>\uf179/\uf17c</p>`,
    ['table a~  |  ~b', 'table   |  ~c~\n~d~  |  ~e', 'paragraph f'],
  ],
  [
    'images follow their paragraph, with a shape where it is known',
    `<p>text <img src="/a.png" width="300" height="100" alt="A"></p><a href="/x"><img data-src="b.png" width="3" height="0"></a>
     <img src="data:image/png,x">`,
    ['paragraph text ', 'image A <https://a.example/a.png 3>', 'image  <https://a.example/path/b.png 1.5>'],
  ],
  [
    'pictograms run along, and emoji are what they are',
    `<div>a <img src="/i.png" width="16" height="16" alt="note"> b <img src="/s.png" width="20" height="20" alt="😀"></div>`,
    ['paragraph a ~\ufffc~ b ~😀'],
  ],
  [
    'formulas are drawn from their source, or stand as it or as their text',
    `<p>a <math alttext=" x^2 "><mi>x</mi></math> <math data-latex="\\frac{"><mi>x</mi></math>
     <math><semantics><mi>y</mi><annotation>z</annotation></semantics></math>
     <math data-latex="x^\\all" alttext="x^n"></math></p>`,
    ['paragraph a ~$x^2$~ ~\\frac{~ ~y~ ~$x^n$'],
  ],
  [
    'nothing that only works on the page, and no link to anything but pages',
    `<script>x</script><form>x</form><p><button>x</button><style>x</style></p><p><a href="mailto:a@b.c">mail</a>
     <a href="javascript:x">run</a></p>`,
    ['paragraph mail~ ~run'],
  ],
]

test('an article is read as its page means it', async () => {
  for (const [name, html, blocks] of articles) {
    assert.deepEqual(await window.evaluate((given) => testReader.read(given), html), blocks, name)
  }
  const plain = { plainText: 'A\n\n\nB', byline: 'Ada', published: '2026-03-14T08:00:00Z' }
  assert.deepEqual(await window.evaluate((given) => testReader.read('', given), plain), [
    'paragraph Ada · 2026-03-14',
    'paragraph A',
    'paragraph B',
  ])
})

test('links find their passage, and lines run as the page says or its letters do', async () => {
  const passages = (html: string) => window.evaluate((given) => testReader.passages(given), html)
  const html =
    '<section id="one"><h2>First</h2><p>a <sup id="ref">1</sup></p></section><ol><li id="note">Note</li></ol>'
  assert.deepEqual(await passages(html), ['ltr', 'one: First', 'ref: a 1', 'note: 1. Note'])
  assert.deepEqual(await passages('<p>كان النهر منخفضا طوال الصيف</p>'), ['rtl'])
  assert.deepEqual(await passages('<div dir="rtl"><p>words</p></div>'), ['rtl'])
})

test('an article goes into a notebook with its headings, lists, tables and formulas', async () => {
  const html = `<h1>Title</h1><h2>Water</h2><p># One <b>big</b> <a href="/x">lake</a> <img src="/a.png" alt="A"></p><p>The tide<br>comes in.</p>
    <ul><li>Salt<ol><li>much</li><li>little</li></ol></li><li>Mud</li></ul>
    <table><tr><th>a</th><th>b</th></tr><tr><td>1</td><td>2</td></tr></table><pre>x = 1\ny = 2</pre>
    <ol><li>Run:<pre>z\n  z</pre></li></ol><blockquote><p>said</p><p>so</p></blockquote><p>As <math alttext="x^2"><mi>x</mi></math> grows</p>`
  assert.equal(
    await window.evaluate((article) => testReader.markdownOf(article), html),
    `## Water

\\# One big lake

The tide\x20\x20
comes in.

- Salt
  1. much
  2. little
- Mud

| a | b |
| --- | --- |
| 1 | 2 |

\`\`\`
x = 1
y = 2
\`\`\`

1. Run:

   \`\`\`
   z
     z
   \`\`\`

> said\x20\x20
> so

As $x^2$ grows`,
  )
})

test('pages hold every line once, whatever is written in it', async () => {
  const english = `<h2>${long('A heading that nobody reads to its end', 12)}</h2><p>${long('The <b>old</b> mill <a href="/x">stood</a> over it<sup>1</sup>, like https://a.example/a/very/long/address/that/breaks')}</p>
    <p>${long('A short line.<br>')}</p><ul><li>${long('one item')}<ol><li>${long('an inner item')}</li></ol></li></ul><pre>${long('  indented(code)\n\n')}</pre>
    <ol><li>Run<pre>${long('code in an item\n')}</pre></li></ol><blockquote><ul><li>${long('a quoted item')}</li></ul></blockquote>`
  const chinese = `<p>${long('河水整个夏天都很浅，老磨坊 (mill) 立在岸边，<b>像一个人</b>。')}</p>`
  const formulas = `<p>${long('Some text before <math alttext="\\frac{\\frac{a}{b}}{\\sqrt{c}}"></math> and <math alttext="x_i^2"></math> behind it', 40)}</p>
    <p><math display="block" alttext="${'a+'.repeat(60)}b"></math></p>`
  const areas = [
    { width: 430, height: 520 },
    { width: 1280, height: 333 },
  ]
  for (const [lang, html] of [
    ['en', english],
    ['zh-CN', chinese],
    ['en', formulas],
  ] as const) {
    for (const area of areas) {
      const faults = await window.evaluate((...given) => testReader.faultsOfPages(...given), html, {
        lang,
        ...area,
      })
      assert.deepEqual(faults, [], `${lang} ${area.width} ${html.slice(0, 60)}`)
    }
  }
})

test('what typesetters have drawn is read as the formula that it shows', async () => {
  const letter = (name: string) => `<mi>${name}</mi>`
  const drawings: [html: string, tex: string][] = [
    [
      `<mjx-container><mjx-math>12mv2</mjx-math><mjx-assistive-mml><math><mfrac><mn>1</mn><mn>2</mn></mfrac>
       ${letter('m')}<msup>${letter('v')}<mn>2</mn></msup></math></mjx-assistive-mml></mjx-container>`,
      '\\frac{1}{2}mv^{2}',
    ],
    [
      `<math><munderover><mo>∑</mo><mrow>${letter('i')}<mo>=</mo><mn>1</mn></mrow>${letter('n')}</munderover>
       <msqrt>${letter('i')}<mo>\u2062</mo>${letter('π')}</msqrt></math>`,
      '∑_{i=1}^{n}\\sqrt{iπ}',
    ],
    [
      `<math><mrow><mo>{</mo><mtable columnalign="left left"><mtr><mtd><mn>1</mn></mtd><mtd><mtext>if </mtext>${letter('x')}</mtd></mtr>
       <mtr><mtd><mn>0</mn></mtd></mtr></mtable><mo></mo></mrow></math>`,
      '\\left\\{ \\begin{array}{ll} 1 & \\text{if }x \\\\ 0 \\end{array} \\right.',
    ],
    [`<math><mover>${letter('v')}<mo>→</mo></mover><mi>sin</mi><mn>50%</mn></math>`, '\\vec{v}\\sin 50\\%'],
    [
      `<span class="MathJax_Preview"></span><span id="E1-Frame" class="MathJax">x2</span><script type="math/tex" id="E1">x^2</script>`,
      'x^2',
    ],
    // The page has given a name of its own to something, which alone shows nothing.
    [
      `<span id="E2-Frame"><math></math></span><script type="math/tex" id="E2">\\newcommand{\\all}{n}</script>
       <span id="E3-Frame"><math><msup><mi>x</mi><mi>n</mi></msup></math></span><script type="math/tex" id="E3">x^\\all</script>`,
      'x^{n}',
    ],
    ['<img class="latex" alt="$e^x$">', 'e^x'],
    // Drawn by a typesetter that was to leave nothing for screen readers.
    [
      `<mjx-container><mjx-math><mjx-mrow><mjx-mo><mjx-stretchy-v class="mjx-c28"><mjx-beg><mjx-c></mjx-c></mjx-beg></mjx-stretchy-v></mjx-mo>
       <mjx-mfrac><mjx-frac><mjx-num><mjx-mi><mjx-c class="mjx-c1D493 TEX-BI"></mjx-c></mjx-mi></mjx-num><mjx-dbox><mjx-den><mjx-msup><mjx-mi><mjx-c class="mjx-c1D45F TEX-I"></mjx-c></mjx-mi>
       <mjx-script><mjx-mn><mjx-c class="mjx-c33"></mjx-c></mjx-mn></mjx-script></mjx-msup></mjx-den></mjx-dbox></mjx-frac></mjx-mfrac>
       <mjx-mo><mjx-c class="mjx-c29 TEX-S1"></mjx-c></mjx-mo></mjx-mrow><mjx-mi><mjx-c class="mjx-c45 TEX-C"></mjx-c></mjx-mi></mjx-math></mjx-container>`,
      '\\left( \\frac{\\boldsymbol{r}}{r^{3}} \\right) \\mathcal{E}',
    ],
    [
      `<mjx-container><mjx-math><mjx-munderover><mjx-over><mjx-mi><mjx-c class="mjx-c1D45B"></mjx-c></mjx-mi></mjx-over><mjx-box><mjx-munder><mjx-row><mjx-base><mjx-mo><mjx-c class="mjx-c2211"></mjx-c></mjx-mo></mjx-base></mjx-row>
       <mjx-row><mjx-under><mjx-mn><mjx-c class="mjx-c31"></mjx-c></mjx-mn></mjx-under></mjx-row></mjx-munder></mjx-box></mjx-munderover>
       <mjx-msqrt><mjx-sqrt><mjx-surd><mjx-mo><mjx-c class="mjx-c221A"></mjx-c></mjx-mo></mjx-surd><mjx-box><mjx-mi><mjx-c class="mjx-c1D719"></mjx-c></mjx-mi></mjx-box></mjx-sqrt></mjx-msqrt></mjx-math></mjx-container>`,
      '∑_{1}^{n}\\sqrt{ϕ}',
    ],
    [
      `<mjx-container><svg><g data-mml-node="math"><g data-mml-node="msubsup"><g data-mml-node="TeXAtom"><g data-mml-node="mi"><use data-c="1D42F"></use></g></g>
       <g data-mml-node="mo" transform="translate(640,413) scale(0.707)"><g data-c="2033"><use data-c="2032"></use><use data-c="2032"></use></g></g><g data-mml-node="mi" transform="translate(640,-247) scale(0.707)"><use data-c="1D456"></use></g></g>
       <g data-mml-node="mroot"><g><g data-mml-node="mi"><use data-c="1D44E"></use></g></g><g data-mml-node="mn"><use data-c="33"></use></g><g data-mml-node="mo"><use data-c="221A"></use></g><rect></rect></g></g></svg></mjx-container>`,
      "{\\mathbf{v}}_{i}''\\sqrt[3]{a}",
    ],
    [
      `<mjx-container><svg><g data-mml-node="math"><g data-mml-node="mover"><g data-mml-node="mi"><use data-c="1D44E"></use></g><g data-mml-node="mo"><use data-c="2192"></use><svg><use data-c="2212"></use></svg></g></g>
       <g data-mml-node="mover"><g data-mml-node="mi"><use data-c="1D44F"></use></g><g data-mml-node="mo"><use data-c="2013"></use></g></g></g></svg></mjx-container>`,
      '\\vec{a}\\overline{b}',
    ],
  ]
  for (const [html, tex] of drawings) {
    assert.deepEqual(await window.evaluate((given) => testReader.formulasIn(given), html), [[tex, true]])
  }
})

test('letters that only their form tells apart keep it: a vector and its length, a set and a number', async () => {
  const forms: [variant: string, tex: string][] = [
    ['italic', 'R'],
    ['normal', '\\mathrm{R}'],
    ['bold', '\\mathbf{R}'],
    ['bold-italic', '\\boldsymbol{R}'],
    ['double-struck', '\\mathbb{R}'],
    ['script', '\\mathscr{R}'],
    ['bold-script', '\\boldsymbol{\\mathscr{R}}'],
    ['script" data-mjx-variant="-tex-calligraphic', '\\mathcal{R}'],
    ['bold-script" class="MJX-tex-caligraphic-bold', '\\boldsymbol{\\mathcal{R}}'],
    ['fraktur', '\\mathfrak{R}'],
    ['bold-fraktur', '\\boldsymbol{\\mathfrak{R}}'],
    ['sans-serif', '\\mathsf{R}'],
    ['bold-sans-serif', '\\boldsymbol{\\mathsf{R}}'],
    ['sans-serif-italic', '\\mathsfit{R}'],
    ['sans-serif-bold-italic', '\\boldsymbol{\\mathsfit{R}}'],
    ['monospace', '\\mathtt{R}'],
  ]
  const others: [html: string, tex: string][] = [
    ['<mi mathvariant="bold">ω</mi><mi mathvariant="bold">Ω</mi>', '\\boldsymbol{ω}\\boldsymbol{Ω}'],
    ['<mo mathvariant="bold">∇</mo><mo mathvariant="bold">×</mo>', '\\boldsymbol{∇}×'],
    ['<mstyle mathvariant="bold-italic"><mi>r</mi></mstyle>', '\\boldsymbol{r}'],
    ['<mtext mathvariant="bold-italic">F</mtext><mtext>if</mtext>', '\\textbf{\\textit{F}}\\text{if}'],
    ['<mi mathvariant="italic">diff</mi><mi mathvariant="normal">Γ</mi>', '\\mathit{diff}Γ'],
    // As "\pmb" is drawn.
    [
      '<mrow><mpadded width="0"><mi>r</mi></mpadded></mrow><mspace width="1px"></mspace><msup><mrow><mi>r</mi></mrow><mn>2</mn></msup>',
      '\\pmb{r}^{2}',
    ],
  ]
  const cases = [
    ...forms.map(([variant, tex]) => [`<mi mathvariant="${variant}">R</mi>`, tex] as const),
    ...others,
  ]
  const html = cases.map(([inside]) => `<math>${inside}</math>`).join('')
  assert.deepEqual(
    await window.evaluate((given) => testReader.formulasIn(given), html),
    cases.map(([, tex]) => [tex, true]),
  )
  const drawn = [...forms.map(([, tex]) => tex), '1', '\\mathbb{1}', '\\mathbb 1']
  const looks = await Promise.all(
    drawn.map((tex) => window.evaluate((given) => testReader.lookOf(given), tex)),
  )
  assert.equal(looks.pop(), looks.at(-1))
  assert.deepEqual(
    drawn.filter((_, index) => looks.indexOf(looks[index] ?? '') < index && index < looks.length),
    [],
    'drawn as another',
  )
})

test('who copies from an article has its formulas as they are written', async () => {
  const html = `<p>Of <math alttext="\\boldsymbol{r}"></math>, the length is <math alttext="r"></math>:</p>
    <p><math display="block" alttext="\\frac{1}{r^2}"></math></p>`
  const copied = (isFromFormulas: boolean) =>
    window.evaluate((...given) => testReader.copied(...given), html, isFromFormulas)
  const source = '$\\boldsymbol{r}$, the length is $r$:\n$$\\frac{1}{r^2}$$'
  assert.deepEqual([await copied(false), await copied(true)], [`Of ${source}`, source])
})

test('a formula that could end the window is not drawn', async () => {
  const draws = (tex: string) => window.evaluate((given) => testReader.draws(given), tex)
  const nested = (depth: number) => `${'x^{'.repeat(depth)}x${'}'.repeat(depth)}`
  const formulas = ['x^2', '\\frac{', nested(5), nested(150), nested(900), 'x'.repeat(4001)]
  assert.deepEqual(await Promise.all(formulas.map(draws)), [true, false, true, false, false, false])
})

test('the menu announces the reader for prose, and not for lists and remarks', async () => {
  const prose = `<p>${long('The river had been low all summer.', 12)}</p>`
  const pages: [html: string, isArticle: boolean][] = [
    [prose.repeat(3), true],
    [`<p>${'河水整个夏天都很浅。'.repeat(16)}</p>`.repeat(3), true],
    [`<div>${long('The river had been low all summer.<br>', 40)}</div>`, true],
    [prose, false],
    [`<ul>${`<li>${prose}</li>`.repeat(9)}</ul><footer>${prose.repeat(9)}</footer>`, false],
    ['<p>Read more</p>'.repeat(200), false],
  ]
  for (const [html, isArticle] of pages) {
    const found = await window.evaluate((given) => testReader.looksLikeArticle(given), html)
    assert.equal(found, isArticle, html.slice(0, 80))
  }
})
