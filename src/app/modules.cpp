#include "app/modules.h"

#include "app/changes.h"
#include "app/help.h"
#include "app/modes.h"
#include "app/preferences.h"
#include "app/timers.h"
#include "app/view_window.h"
#include "app/windows.h"
#include "bridge/lua_hooks.h"
#include "bridge/midi.h"
#include "bridge/notify.h"
#include "bridge/osc.h"
#include "bridge/plugins.h"
#include "bridge/procomp.h"
#include "bridge/shared_memory.h"
#include "bridge/small_commands.h"
#include "bridge/sound.h"
#include "bridge/sound_sources.h"
#include "bridge/speech.h"
#include "command/language.h"
#include "construct/alignment.h"
#include "construct/bead_edits.h"
#include "construct/braid.h"
#include "construct/cable.h"
#include "construct/chains.h"
#include "construct/circles.h"
#include "construct/component_order.h"
#include "construct/constructors.h"
#include "construct/coordinate_maps.h"
#include "construct/cutting.h"
#include "construct/deform.h"
#include "construct/diagram.h"
#include "construct/dla.h"
#include "construct/fitting.h"
#include "construct/four_d_commands.h"
#include "construct/four_d_panel.h"
#include "construct/graph.h"
#include "construct/hausdorff.h"
#include "construct/joining.h"
#include "construct/lines.h"
#include "construct/lissajous.h"
#include "construct/lorenz.h"
#include "construct/lsystem.h"
#include "construct/mangle.h"
#include "construct/pots.h"
#include "construct/random_links.h"
#include "construct/swirl.h"
#include "construct/torus.h"
#include "construct/transform.h"
#include "construct/turtle.h"
#include "construct/warps.h"
#include "dynamics/invariants/alexander.h"
#include "dynamics/invariants/homfly.h"
#include "dynamics/invariants/identify.h"
#include "dynamics/invariants/metafont.h"
#include "dynamics/invariants/polyline_code.h"
#include "dynamics/measures/crossing_measures.h"
#include "dynamics/measures/crossings.h"
#include "dynamics/measures/data_recording.h"
#include "dynamics/measures/energy.h"
#include "dynamics/measures/info.h"
#include "dynamics/measures/knot_codes.h"
#include "dynamics/measures/linking.h"
#include "dynamics/measures/piercing.h"
#include "dynamics/measures/shape_measures.h"
#include "dynamics/relax/diagnostics.h"
#include "dynamics/relax/field_lines.h"
#include "dynamics/relax/force_commands.h"
#include "dynamics/relax/forces.h"
#include "dynamics/relax/map_panel.h"
#include "dynamics/relax/masses.h"
#include "dynamics/relax/plot.h"
#include "dynamics/relax/proximity_map.h"
#include "dynamics/relax/relax.h"
#include "dynamics/relax/safety.h"
#include "export/animate.h"
#include "export/delaunay_layer.h"
#include "export/dxf.h"
#include "export/figure_pieces.h"
#include "export/jvx.h"
#include "export/knot_path.h"
#include "export/mrc.h"
#include "export/nurbs.h"
#include "export/obj.h"
#include "export/postscript_options.h"
#include "export/povray.h"
#include "export/qmap.h"
#include "export/stl.h"
#include "export/surface_writers.h"
#include "export/tiled_images.h"
#include "export/voxels.h"
#include "export/wavefront.h"
#include "knotio/anim_file.h"
#include "knotio/catalogue.h"
#include "knotio/catalogue_repair.h"
#include "knotio/duplicate.h"
#include "knotio/history.h"
#include "knotio/internal_files.h"
#include "knotio/movie.h"
#include "knotio/news_command.h"
#include "knotio/osave.h"
#include "knotio/read_knot.h"
#include "knotio/refine.h"
#include "knotio/sections.h"
#include "knotio/sequence.h"
#include "knotio/undo.h"
#include "knotio/workbench.h"
#include "knotio/write_knot.h"
#include "knotio/zoo.h"
#include "knotio/zoo_grid.h"
#include "lattice/clk_options.h"
#include "lattice/snapping.h"
#include "models/base_pairs.h"
#include "models/celtic_command.h"
#include "models/celtic_panel.h"
#include "models/celtic_section.h"
#include "models/celtic_view.h"
#include "models/dna_files.h"
#include "models/dna_loops.h"
#include "models/dna_panel.h"
#include "models/dna_view.h"
#include "models/entangling.h"
#include "models/ldna_command.h"
#include "models/worms.h"
#include "panel/catalogue_panel.h"
#include "panel/command_buttons.h"
#include "panel/edit_keys.h"
#include "panel/edit_mode.h"
#include "panel/edit_page.h"
#include "panel/edit_settings.h"
#include "panel/edit_tools.h"
#include "panel/main_panel.h"
#include "panel/panel_command.h"
#include "panel/panel_pages.h"
#include "panel/panel_window.h"
#include "panel/select_command.h"
#include "panel/select_overlay.h"
#include "render/appearance/colour.h"
#include "render/appearance/component_colours.h"
#include "render/appearance/gl_options.h"
#include "render/appearance/lights.h"
#include "render/appearance/materials.h"
#include "render/draw/beads.h"
#include "render/draw/breakup.h"
#include "render/draw/component_letters.h"
#include "render/draw/cross_sections.h"
#include "render/draw/display_functions.h"
#include "render/draw/draw_function.h"
#include "render/draw/draw_knot.h"
#include "render/draw/draw_params.h"
#include "render/draw/kept_geometry.h"
#include "render/draw/radius_functions.h"
#include "render/draw/surface_modes.h"
#include "render/draw/trough.h"
#include "render/draw/tube_mesh.h"
#include "render/effects/accumulation.h"
#include "render/effects/camera_panel.h"
#include "render/effects/flight.h"
#include "render/effects/orbs.h"
#include "render/effects/portals.h"
#include "render/effects/shaders.h"
#include "render/effects/small_commands.h"
#include "render/effects/star_catalogue.h"
#include "render/effects/stereo.h"
#include "render/effects/textures.h"
#include "render/effects/viewport_objects.h"
#include "render/images/image_output.h"
#include "render/images/image_readers.h"
#include "render/specials/axes_and_grid.h"
#include "render/specials/backdrop.h"
#include "render/specials/background_image.h"
#include "render/specials/blink.h"
#include "render/specials/clip_plane.h"
#include "render/specials/colour_cycle.h"
#include "render/specials/coloured_beads.h"
#include "render/specials/fog.h"
#include "render/specials/labels.h"
#include "render/specials/marker_layers.h"
#include "render/specials/markers.h"
#include "render/specials/projection.h"
#include "render/specials/readouts.h"
#include "render/specials/scene_files.h"
#include "render/specials/scene_strings.h"
#include "render/specials/special_items.h"
#include "render/specials/special_options.h"
#include "render/specials/utility_sphere.h"
#include "render/view/camera.h"
#include "render/view/rotate.h"
#include "render/view/trackball.h"
#include "scenery/blocks.h"
#include "scenery/bsplines.h"
#include "scenery/direction_art.h"
#include "scenery/exhibit.h"
#include "scenery/fun.h"
#include "scenery/groups.h"
#include "scenery/particles.h"
#include "scenery/rotors.h"
#include "scenery/scenery.h"
#include "scenery/scenery_command.h"
#include "scenery/scenery_drawing.h"
#include "scenery/trials/test_command.h"
#include "scenery/wave_fronts.h"
#include "tangle/calculator_panel.h"
#include "tangle/calculator_view.h"
#include "tangle/commands.h"
#include "tangle/fraction_lists.h"
#include "tangle/holder_command.h"
#include "tangle/holder_drawing.h"
#include "tangle/holder_picking.h"
#include "tangle/holders.h"
#include "tangle/ravelix.h"
#include "tangle/ravelix_panel.h"
#include "tangle/ravelix_zoo.h"
#include "tangle/reaction_tree.h"
#include "tangle/solution_display.h"
#include "tangle/templates.h"
#include "text/txt_command.h"
#include "text/txt_drawing.h"
#include "text/txt_xing_labels.h"

namespace vortikal {

// The order matters: hooks of one step run in the order of their registration.
void register_all_modules() {
  // The language
  register_core_commands();
  register_language_commands();

  // The shell
  register_program_commands();
  register_timer_commands();
  register_change_watch();
  register_key_commands();
  register_layout_command();
  register_help_command();
  register_preference_commands();

  // Drawing the link
  register_draw_functions();
  register_surface_modes();
  register_breakup();
  register_radius_functions();
  register_draw_knot();
  register_translucent_surfaces();
  register_beads();
  register_draw_params();
  register_display_functions();
  register_component_letters();
  register_trough();
  register_cross_sections();
  register_tube_mesh();

  // Colours, lights and the camera
  register_colours();
  register_component_colours();
  register_materials();
  register_gl_options();
  register_lights();
  register_camera();
  register_trackball();
  register_rotation_commands();
  register_image_output();

  // What is drawn beside the link
  register_special_items();
  register_special_options();
  register_image_readers();
  register_backdrop();
  register_background_image();
  register_axes_and_grid();
  register_labels();
  register_markers();
  register_utility_sphere();
  register_readouts();
  register_clip_plane();
  register_scene_strings();
  register_projection();
  register_blinking();
  register_colour_cycle();
  register_marker_layers();
  register_coloured_beads();
  register_fog();
  register_extras_commands();
  register_blocks();

  // Effects
  register_stereo();
  register_textures();
  register_shaders();
  register_orbs();
  register_accumulation();
  register_flight();
  register_camera_panel();
  register_portals();
  register_viewport_objects();
  register_star_catalogue();
  register_small_commands();

  // Relaxation
  register_mass_commands();
  register_forces();
  register_forces_commands();
  register_relax_commands();
  register_safety_commands();
  register_diagnostic_commands();
  register_map_commands();
  register_map_panel();
  register_plot_commands();
  register_field_commands();

  // Measures
  register_crossing_commands();
  register_knot_code_commands();
  register_linking_commands();
  register_crossing_measure_commands();
  register_shape_commands();
  register_energy_commands();
  register_stats_commands();
  register_data_commands();
  register_info_commands();
  register_name_commands();

  // Invariants
  register_alexander_commands();
  register_homfly_command();
  register_identify_commands();
  register_polyline_code_command();
  register_metafont_command();

  // Files and collections
  register_link_sections();
  register_load();
  register_save();
  register_osave();
  register_undo();
  register_internal_files();
  register_duplicate();
  register_refine();
  register_history();
  register_catalogue_commands();
  register_catalogue_repair();
  register_sequence_command();
  register_zoo_commands();
  register_zoo_grid();
  register_movie_commands();
  register_anim_command();
  register_workbench();
  register_news_command();

  // Constructions
  register_torus_commands();
  register_lissajous_commands();
  register_lorenz_command();
  register_circle_commands();
  register_line_commands();
  register_chain_commands();
  register_order_commands();
  register_joining_command();
  register_pot_command();
  register_cutting_commands();
  register_deform_commands();
  register_transform_commands();
  register_hausdorff_command();
  register_bead_edit_commands();
  register_constructor_commands();
  register_warp_command();
  register_braid_command();
  register_random_commands();
  register_coordinate_map_command();
  register_swirl_commands();
  register_fitting_command();
  register_alignment_command();
  register_mangle_commands();
  register_diagram_command();
  register_cable_commands();
  register_turtle_commands();
  register_lsystem_command();
  register_dla_command();
  register_4d_commands();
  register_4d_panel();
  register_graph_commands();

  // Lattice knots
  register_clk_commands();
  register_lattice_commands();
  register_eqclass_commands();
  register_lattice_site_display();
  register_lattice_panel();

  // Texts in the view
  register_txt_command();
  register_txt_drawing();
  register_txt_xing_labels();

  // Tangles
  register_tangle_holders();
  register_tangle_templates();
  register_tangle_commands();
  register_tholder_commands();
  register_holder_picking();
  register_holder_drawing();
  register_calculator_view();
  register_calculator_panel();
  register_solution_display();
  register_reaction_tree();
  register_fraction_lists();
  register_ravelix_commands();
  register_ravelix_zoo();
  register_ravelix_panel();

  // Celtic knots and DNA
  register_celtic_section();
  register_celtic_command();
  register_celtic_view();
  register_celtic_panel();
  register_worms();
  register_base_pairs();
  register_dna_loops();
  register_dna_files();
  register_dna_view();
  register_dna_panel();
  register_ldna_commands();
  register_entangling_commands();

  // Scenery and shows
  register_scenery();
  register_scenery_drawing();
  register_scenery_commands();
  register_group_commands();
  register_rotor_commands();
  register_test_commands();
  register_wavefront_commands();
  register_spline_commands();
  register_particle_commands();
  register_ascii_commands();
  register_exhibit_commands();
  register_fun_command();

  // The control panel and the mouse
  register_panel_window();
  register_panel_commands();
  register_command_buttons();
  register_main_panel();
  register_panel_pages();
  register_catalogue_panel();
  register_edit_settings();
  register_edit_mode();
  register_edit_tools();
  register_edit_keys();
  register_edit_page();
  register_select_commands();
  register_selection_overlay();

  // Exporters
  register_figure_modes();
  register_postscript_commands();
  register_obj_export_commands();
  register_stl_export();
  register_wavefront_export();
  register_dxf_export();
  register_surface_writers();
  register_jvx_export();
  register_nurbs_commands();
  register_povray_export();
  register_knot_path_export();
  register_voxel_commands();
  register_mrc_commands();
  register_animate_command();
  register_qmap_commands();
  register_tiled_images();
  register_delaunay_commands();

  // Lua, sound and other programs
  register_lua_commands();
  register_misc_commands();
  register_sound_commands();
  register_say_commands();
  register_osc_commands();
  register_notify_commands();
  register_play_commands();
  register_plugin_commands();
  register_procomp_commands();
  register_oal_commands();
  register_shared_memory_command();
}

}  // namespace vortikal
