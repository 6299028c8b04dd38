/** Draws points and lines into the augmented-reality view. */

export type Colour = readonly [red: number, green: number, blue: number, opacity: number];
type Matrix = Float32Array;

const VERTEX = `
attribute vec3 place;
uniform mat4 toScreen;
void main() {
  gl_Position = toScreen * vec4(place, 1.0);
  gl_PointSize = 14.0;
}`;
const FRAGMENT = `
precision mediump float;
uniform vec4 colour;
void main() {
  gl_FragColor = colour;
}`;

interface Painter {
  /** Clears the frame to transparent, so that the camera image shows through. */
  clear: (layer: XRWebGLLayer) => void;
  /** Sets the viewport and projection for one XR view. A headset has one view per eye. */
  look: (view: XRView, layer: XRWebGLLayer) => void;
  /**
   * Draws a shape. `places` holds x, y and z for each vertex. They are transformed by `model` if it is given, and are
   * otherwise in the session's local space.
   */
  draw: (shape: 'points' | 'line' | 'ring', places: number[], colour: Colour, model?: Matrix) => void;
}

export function arPainter(gl: WebGLRenderingContext): Painter {
  const program = gl.createProgram();
  for (const [kind, source] of [
    [gl.VERTEX_SHADER, VERTEX],
    [gl.FRAGMENT_SHADER, FRAGMENT],
  ] as const) {
    const shader = gl.createShader(kind);
    if (!shader) throw new Error('The graphics were lost');
    gl.shaderSource(shader, source);
    gl.compileShader(shader);
    gl.attachShader(program, shader);
  }
  gl.linkProgram(program);
  if (!gl.getProgramParameter(program, gl.LINK_STATUS))
    throw new Error(gl.getProgramInfoLog(program) || 'The graphics could not be set up');

  const place = gl.getAttribLocation(program, 'place');
  const toScreen = gl.getUniformLocation(program, 'toScreen');
  const colourOf = gl.getUniformLocation(program, 'colour');
  const buffer = gl.createBuffer();
  const shapes = { points: gl.POINTS, line: gl.LINES, ring: gl.LINE_LOOP };
  let eye: Matrix = new Float32Array(16);

  return {
    clear(layer) {
      gl.bindFramebuffer(gl.FRAMEBUFFER, layer.framebuffer);
      gl.clearColor(0, 0, 0, 0);
      gl.clear(gl.COLOR_BUFFER_BIT | gl.DEPTH_BUFFER_BIT);
    },
    look(view, layer) {
      const port = layer.getViewport(view);
      if (port) gl.viewport(port.x, port.y, port.width, port.height);
      eye = times(view.projectionMatrix, view.transform.inverse.matrix);
    },
    draw(shape, places, colour, model) {
      gl.useProgram(program);
      gl.bindBuffer(gl.ARRAY_BUFFER, buffer);
      gl.bufferData(gl.ARRAY_BUFFER, new Float32Array(places), gl.DYNAMIC_DRAW);
      gl.enableVertexAttribArray(place);
      gl.vertexAttribPointer(place, 3, gl.FLOAT, false, 0, 0);
      gl.uniformMatrix4fv(toScreen, false, model ? times(eye, model) : eye);
      gl.uniform4fv(colourOf, colour);
      gl.drawArrays(shapes[shape], 0, places.length / 3);
    },
  };
}

/** Multiplies two column-major 4 × 4 matrices. */
function times(a: Matrix, b: Matrix): Matrix {
  const product = new Float32Array(16);
  for (let column = 0; column < 4; column++)
    for (let row = 0; row < 4; row++)
      for (let i = 0; i < 4; i++) product[column * 4 + row]! += a[i * 4 + row]! * b[column * 4 + i]!;
  return product;
}
