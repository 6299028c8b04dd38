#!/usr/bin/python3
"""Makes the script files in app/formats/scripts/fixtures/ with the programs that people write scripts with.

Run it by hand when a fixture is to change; the tests only read the files.
Needs Debian's libreoffice-writer-nogui, pandoc, python3-docx, python3-reportlab and qpdf.
"""
import subprocess
import tempfile
from pathlib import Path

import docx
from docx.enum.style import WD_STYLE_TYPE
from reportlab.pdfbase import pdfmetrics
from reportlab.pdfbase.cidfonts import UnicodeCIDFont
from reportlab.pdfgen.canvas import Canvas

OUT = Path(__file__).parent.parent / "app/formats/scripts/fixtures"

# A page of a screenplay for LibreOffice, with what it writes in its own way into a Word file: a text box,
# a tracked change, a hyphen that does not break, a manual line break and a table with a sound column.
OFFICE = """<?xml version="1.0" encoding="UTF-8"?>
<office:document xmlns:office="urn:oasis:names:tc:opendocument:xmlns:office:1.0"
  xmlns:style="urn:oasis:names:tc:opendocument:xmlns:style:1.0"
  xmlns:text="urn:oasis:names:tc:opendocument:xmlns:text:1.0"
  xmlns:table="urn:oasis:names:tc:opendocument:xmlns:table:1.0"
  xmlns:draw="urn:oasis:names:tc:opendocument:xmlns:drawing:1.0"
  xmlns:svg="urn:oasis:names:tc:opendocument:xmlns:svg-compatible:1.0"
  xmlns:fo="urn:oasis:names:tc:opendocument:xmlns:xsl-fo-compatible:1.0"
  xmlns:dc="http://purl.org/dc/elements/1.1/"
  office:version="1.3" office:mimetype="application/vnd.oasis.opendocument.text">
 <office:automatic-styles>
  <style:style style:name="B" style:family="text"><style:text-properties fo:font-weight="bold"/></style:style>
  <style:style style:name="IU" style:family="text"><style:text-properties fo:font-style="italic"
    style:text-underline-style="solid" style:text-underline-width="auto"/></style:style>
  <style:style style:name="Box" style:family="graphic"><style:graphic-properties fo:border="0.5pt solid #000000"/></style:style>
 </office:automatic-styles>
 <office:body><office:text>
  <text:tracked-changes>
   <text:changed-region text:id="gone"><text:deletion><office:change-info><dc:creator>A</dc:creator>
    <dc:date>2024-01-01T00:00:00</dc:date></office:change-info><text:p> never</text:p></text:deletion></text:changed-region>
   <text:changed-region text:id="new"><text:insertion><office:change-info><dc:creator>A</dc:creator>
    <dc:date>2024-01-01T00:00:00</dc:date></office:change-info></text:insertion></text:changed-region>
  </text:tracked-changes>
  <text:h text:outline-level="1">INT. KITCHEN - DAY</text:h>
  <text:p><draw:frame text:anchor-type="char" draw:style-name="Box" svg:width="4cm" svg:height="1cm">
   <draw:text-box><text:p>Boxed note</text:p></draw:text-box></draw:frame>The kettle <text:span text:style-name="B">sings</text:span>.</text:p>
  <text:p>We will<text:change text:change-id="gone"/><text:change-start text:change-id="new"/> always<text:change-end text:change-id="new"/> have tea.</text:p>
  <text:p>A co\u2011worker of 5\u00a0years<text:line-break/>waves <text:span text:style-name="IU">twice</text:span>.</text:p>
  <table:table><table:table-column table:number-columns-repeated="3"/>
   <table:table-row><table:table-cell><text:p>#</text:p></table:table-cell><table:table-cell><text:p>Visuals</text:p></table:table-cell><table:table-cell><text:p>Voice-over</text:p></table:table-cell></table:table-row>
   <table:table-row><table:table-cell><text:p>1</text:p></table:table-cell><table:table-cell><text:p>Steam, close</text:p><text:p>Hands</text:p></table:table-cell><table:table-cell><text:p>Every morning begins here.</text:p></table:table-cell></table:table-row>
   <table:table-row><table:table-cell><text:p>2</text:p></table:table-cell><table:table-cell><text:p>The street</text:p></table:table-cell><table:table-cell><text:p>And ends there.</text:p></table:table-cell></table:table-row>
  </table:table>
  <text:p/>
 </office:text></office:body>
</office:document>"""

PANDOC = """# Harbour film

The *tide* is **out**[^1]. A ferry\\
turns.

- Gulls
- Nets

| Video  | Audio          |
|--------|----------------|
| Gulls  | Nobody sleeps. |

[^1]: Check the tables.
"""


def office(source: str, kind: str, name: str) -> None:
    """Has LibreOffice save a document in another form."""
    with tempfile.TemporaryDirectory() as folder:
        path = Path(folder) / "source.fodt"
        path.write_text(source, "utf-8")
        subprocess.run(
            ["soffice", f"-env:UserInstallation=file://{folder}/profile", "--headless",
             "--convert-to", kind, "--outdir", f"{folder}/made", path],
            check=True, stdout=subprocess.DEVNULL)
        (OUT / name).write_bytes(next(Path(folder, "made").iterdir()).read_bytes())


def screenplay(name: str) -> None:
    """A screenplay with a screenplay's own styles."""
    document = docx.Document()
    for style in ("Scene Heading", "Action", "Character", "Parenthetical", "Dialogue", "Transition"):
        document.styles.add_style(style, WD_STYLE_TYPE.PARAGRAPH)
    for style, text in [
        ("Scene Heading", "The attic"),
        ("Action", "Boxes to the ceiling."),
        ("Character", "Ida"),
        ("Parenthetical", "(coughs)"),
        ("Dialogue", "Who packed this?"),
        ("Normal", "A page torn from a diary."),
        ("Transition", "Wipe to:"),
    ]:
        paragraph = document.add_paragraph(style=style)
        paragraph.add_run(text).bold = True
    document.paragraphs[4].runs[0].italic = True
    document.save(OUT / name)


def document(styles: str, body: str) -> str:
    """A LibreOffice document of its own styles and body."""
    return f"""{OFFICE[:OFFICE.index("<office:automatic-styles>")]}
        <office:automatic-styles>{styles}</office:automatic-styles>
        <office:body><office:text>{body}</office:text></office:body></office:document>"""


def typed(*paragraphs: tuple[float, str]) -> str:
    """A screenplay as typed, each paragraph with its indent in inches."""
    return document(
        "".join(f"""<style:style style:name="P{at}" style:family="paragraph"><style:paragraph-properties
            fo:margin-left="{indent}in" fo:margin-right="1.5in" fo:margin-bottom="12pt"/>
            <style:text-properties style:font-name="Liberation Mono" fo:font-size="12pt"/></style:style>"""
                for at, (indent, _) in enumerate(paragraphs)),
        "".join(f'<text:p text:style-name="P{at}">{text}</text:p>' for at, (_, text) in enumerate(paragraphs)))


def columns(*pages: list[list[str]]) -> str:
    """A corporate script: a table on each page, only the first with headings."""
    cell = "<table:table-cell table:style-name=\"Cell\"><text:p>{}</text:p></table:table-cell>"
    return document(
        """<style:style style:name="Next" style:family="table">
            <style:table-properties fo:break-before="page"/></style:style>
           <style:style style:name="Cell" style:family="table-cell">
            <style:table-cell-properties fo:padding="0.3cm"/></style:style>""",
        "".join("""<table:table{}><table:table-column table:number-columns-repeated="2"/>{}</table:table>""".format(
            ' table:style-name="Next"' if at else "",
            "".join(f"<table:table-row>{''.join(map(cell.format, row))}</table:table-row>" for row in rows))
            for at, rows in enumerate(pages)))


def japanese(name: str) -> None:
    """Text in a font that the file doesn't hold, under one of the format's own tables of characters."""
    pdfmetrics.registerFont(UnicodeCIDFont("HeiseiMin-W3"))
    page = Canvas(str(OUT / name), pagesize=(300, 200))
    page.setFont("HeiseiMin-W3", 12)
    page.drawString(20, 100, "\u6e2f\u306e\u671d\u3002")
    page.save()


if __name__ == "__main__":
    office(OFFICE, "docx", "libreoffice.docx")
    subprocess.run(["pandoc", "-f", "markdown", "-o", OUT / "pandoc.docx"], input=PANDOC.encode(), check=True)
    screenplay("python-docx.docx")
    words = "and the tide comes in over the stones of the yard where the boats lie "
    office(typed((0, "EXT. YARD - DAWN"), (0, "Ropes, fog, a bell."), (2, "IDA"), (1, f"Listen, {words * 50}until noon."),
                 (0, "She goes.")), "pdf", "libreoffice.pdf")
    office(columns([["VIDEO", "AUDIO"],
                    ["A crane turns over the harbour, slowly, in the first light", "Every morning starts here."],
                    ["Hands", "And nobody ever asks who is already at work before the ferry comes."]],
                   [["The ferry", "We do."]]), "pdf", "libreoffice-columns.pdf")
    japanese("reportlab-japanese.pdf")
    subprocess.run(["qpdf", "--encrypt", "secret", "secret", "256", "--",
                    OUT / "reportlab-japanese.pdf", OUT / "qpdf-locked.pdf"], check=True)
