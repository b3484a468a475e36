import { columns, type PaperSheet, rows, triangles } from './paper_sheet.ts'

const vertexProgram = `
attribute vec2 position;
attribute vec2 texturePlace;
attribute float shade;
uniform vec2 offset;
uniform vec2 size;
varying vec2 place;
varying float light;
void main() {
  vec2 onPage = (position + offset) / size * 2.0 - 1.0;
  gl_Position = vec4(onPage.x, -onPage.y, 0.0, 1.0);
  place = texturePlace;
  light = shade;
}`
const pixelProgram = `
precision mediump float;
uniform sampler2D image;
varying vec2 place;
varying float light;
void main() {
  gl_FragColor = vec4(texture2D(image, place).rgb * light, 1.0);
}`

const texturePlaces = new Float32Array(
  Array.from({ length: columns * rows }, (_, point) => [
    (point % columns) / (columns - 1),
    Math.floor(point / columns) / (rows - 1),
  ]).flat(),
)

/** Draws the sheet with its image as the skin. */
export class PaperPainter {
  readonly #gl: WebGLRenderingContext
  readonly #program: WebGLProgram
  readonly #positions: WebGLBuffer
  readonly #shades: WebGLBuffer

  /** Nothing where the graphics can't do it. */
  static on(canvas: HTMLCanvasElement): PaperPainter | undefined {
    const gl = canvas.getContext('webgl', { antialias: true, premultipliedAlpha: true })
    return gl && !gl.isContextLost() ? new PaperPainter(gl) : undefined
  }

  private constructor(gl: WebGLRenderingContext) {
    this.#gl = gl
    this.#program = gl.createProgram()
    for (const [kind, source] of [
      [gl.VERTEX_SHADER, vertexProgram],
      [gl.FRAGMENT_SHADER, pixelProgram],
    ] as const) {
      const shader = gl.createShader(kind) as WebGLShader
      gl.shaderSource(shader, source)
      gl.compileShader(shader)
      gl.attachShader(this.#program, shader)
    }
    gl.linkProgram(this.#program)
    // biome-ignore lint/correctness/useHookAtTopLevel: it is no hook
    gl.useProgram(this.#program)
    gl.bindBuffer(gl.ELEMENT_ARRAY_BUFFER, gl.createBuffer())
    gl.bufferData(gl.ELEMENT_ARRAY_BUFFER, triangles, gl.STATIC_DRAW)
    this.#positions = this.#attribute('position', 2)
    this.#shades = this.#attribute('shade', 1)
    this.#attribute('texturePlace', 2)
    gl.bufferData(gl.ARRAY_BUFFER, texturePlaces, gl.STATIC_DRAW)
    gl.bindTexture(gl.TEXTURE_2D, gl.createTexture())
    // An image of any size.
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, gl.LINEAR)
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_S, gl.CLAMP_TO_EDGE)
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_T, gl.CLAMP_TO_EDGE)
  }

  setImage(image: TexImageSource): void {
    const gl = this.#gl
    gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, gl.RGBA, gl.UNSIGNED_BYTE, image)
  }

  /** `left` and `top` are the sheet's place in the area that the canvas covers. */
  draw(sheet: PaperSheet, { left, top, width, height }: PaperPlace): void {
    const gl = this.#gl
    gl.viewport(0, 0, gl.drawingBufferWidth, gl.drawingBufferHeight)
    gl.clear(gl.COLOR_BUFFER_BIT)
    gl.uniform2f(gl.getUniformLocation(this.#program, 'offset'), left, top)
    gl.uniform2f(gl.getUniformLocation(this.#program, 'size'), width, height)
    gl.bindBuffer(gl.ARRAY_BUFFER, this.#positions)
    gl.bufferData(gl.ARRAY_BUFFER, sheet.positions, gl.DYNAMIC_DRAW)
    gl.bindBuffer(gl.ARRAY_BUFFER, this.#shades)
    gl.bufferData(gl.ARRAY_BUFFER, sheet.shades, gl.DYNAMIC_DRAW)
    gl.drawElements(gl.TRIANGLES, triangles.length, gl.UNSIGNED_SHORT, 0)
  }

  /** The engine keeps only a few of them. */
  free(): void {
    this.#gl.getExtension('WEBGL_lose_context')?.loseContext()
  }

  #attribute(name: string, size: number): WebGLBuffer {
    const gl = this.#gl
    const buffer = gl.createBuffer()
    gl.bindBuffer(gl.ARRAY_BUFFER, buffer)
    const place = gl.getAttribLocation(this.#program, name)
    gl.enableVertexAttribArray(place)
    gl.vertexAttribPointer(place, size, gl.FLOAT, false, 0, 0)
    return buffer
  }
}

/** Where the sheet hangs, and the size of the area around it. */
export interface PaperPlace {
  readonly left: number
  readonly top: number
  readonly width: number
  readonly height: number
}
