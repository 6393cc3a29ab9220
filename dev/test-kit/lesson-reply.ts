/**
 * NAME     lesson-reply: a model's reply with every kind of line its drawing script may hold
 * PURPOSE  the reader, the overlay and the development gateway agree on one written form
 * SCOPE    LESSON_REPLY, for tests and for whoever writes replies
 * NOTES    a constructed square is written as SHAPE "square": the two ends of its base, then any point on the side where
 *          it stands ("[SHAPE:square:400,300;400,500;300,400:a²:orange]"); the reader does the sums
 */
export const LESSON_REPLY = `[LANG:en]The squares on the two short sides fill the one on the long side.

\`\`\`moxel
[COPY:120,80;620,240]
[STEP:The triangle]
[SHAPE:polygon:400,300;400,500;550,500:right triangle:turquoise]
[TEXT:360,410:a]
[NARRATE:Here is a triangle with one right angle.]
[STEP:Its squares]
[SHAPE:square:400,300;400,500;300,400:a²:orange]
[SHAPE:square:400,500;550,500;475,600::yellow]
[TEXT:600,380:a² + b² = c²:orange]
[LANG:es-419]
[NARRATE:La suma: los dos pequeños llenan el grande.]
[STEP]
[TARGET:n12:Insert: Shapes:mark=ring:edge=right:step=2:intent=step]
[SHAPE:ellipse:700,420;60,24]
[SHAPE:curve:100,100;130,60;170,60;200,100::pink]
[SHAPE:arrow:640,300;700,390]
[SKETCH:700,100;800,200:M 10 90 C 20 20 80 20 90 90:a hill]
[MSG:Press Insert to add your own.]
[POINT:700,420:Insert]
\`\`\`

Try it with your own numbers. [POINT:none]`;
